import { Component, type ReactNode } from 'react'
import { Button } from './button.tsx'
import { AlertBanner } from './message.tsx'

interface ErrorBoundaryProps {
  /** What could not be shown, as the start of the sentence. */
  what?: string
  /** Runs before the content is tried again. */
  onRetry?: () => void
  children: ReactNode
}

/** Keeps a fault in one part of the window from taking the rest with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { fault: Error | null }> {
  override state = { fault: null as Error | null }

  static getDerivedStateFromError(fault: unknown) {
    return { fault: fault instanceof Error ? fault : new Error(String(fault)) }
  }

  override render() {
    const { what = 'This view', onRetry, children } = this.props
    const { fault } = this.state
    if (!fault) return children
    const retry = () => {
      onRetry?.()
      this.setState({ fault: null })
    }
    return (
      <AlertBanner tone="error" action={<Button onClick={retry}>Try again</Button>}>
        {what} could not be shown. {fault.message}
      </AlertBanner>
    )
  }
}
