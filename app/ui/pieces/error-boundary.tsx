import { Component, type ReactNode } from 'react'
import { Button } from './button.tsx'
import { AlertBanner } from './message.tsx'

interface ErrorBoundaryProps {
  /** What could not be shown, as the start of the sentence. */
  what?: string
  /** Names what the content is about: with something else the fault is over. */
  subject?: string
  children: ReactNode
}

interface Caught {
  fault: Error | null
  subject: string | undefined
}

/** A part of the window’s program is missing, and the page never asks for it again. */
export class FetchFailure extends Error {}

/** Keeps a fault in one part of the window from taking the rest with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, Caught> {
  override state: Caught = { fault: null, subject: this.props.subject }

  static getDerivedStateFromError(fault: unknown): Partial<Caught> {
    return { fault: fault instanceof Error ? fault : new Error(String(fault)) }
  }

  static getDerivedStateFromProps({ subject }: ErrorBoundaryProps, caught: Caught): Caught | null {
    return subject === caught.subject ? null : { fault: null, subject }
  }

  override render() {
    const { what = 'This view', children } = this.props
    const { fault } = this.state
    if (!fault) return children
    const retry = () => (fault instanceof FetchFailure ? location.reload() : this.setState({ fault: null }))
    return (
      <AlertBanner tone="error" action={<Button onClick={retry}>Try again</Button>}>
        {what} could not be shown. {fault.message}
      </AlertBanner>
    )
  }
}
