import './message.css'
import type { ReactNode } from 'react'
import { type State, StateLabel } from './state.tsx'

interface AlertBannerProps {
  tone?: 'warn' | 'error'
  /** The one thing to do about it. */
  action?: ReactNode
  children: ReactNode
}

/** What needs the operator. It stands before everything else of its view. */
export function AlertBanner({ tone = 'warn', action, children }: AlertBannerProps) {
  return (
    <div className="alert" data-tone={tone} role="alert">
      <div>{children}</div>
      {action}
    </div>
  )
}

/** How a save or a read is getting on, said politely. Without words it keeps its place. */
export function StatusLine({ state, children }: { state?: State; children?: ReactNode }) {
  return (
    <div className="status-line" role="status">
      {children && (state ? <StateLabel state={state}>{children}</StateLabel> : children)}
    </div>
  )
}

export function Note({ children }: { children: ReactNode }) {
  return <p className="note">{children}</p>
}

/** The core’s own sentence beside what it refused. */
export function Refusal({ children }: { children: ReactNode }) {
  return (
    <p className="refusal" role="alert">
      {children}
    </p>
  )
}

export function Loading({ children }: { children: ReactNode }) {
  return (
    <p className="loading" role="status">
      {children}
    </p>
  )
}

/** Nothing to show, and that is in order. */
export function EmptyFamilyNote({ children }: { children: ReactNode }) {
  return <p className="empty-note">{children}</p>
}

/** Why an editor or a section cannot open. */
export function EditorUnavailableNotice({ title, detail }: { title: string; detail: string }) {
  return (
    <p className="unavailable" role="status">
      <b>{title}:</b> {detail}
    </p>
  )
}

interface EmptyStateProps {
  title: string
  steps?: string[]
  /** What is still under way. */
  note?: ReactNode
  children?: ReactNode
}

/** A whole view with nothing in it yet, and how that changes. */
export function EmptyState({ title, steps = [], note, children }: EmptyStateProps) {
  return (
    <section className="empty-state">
      <h2>{title}</h2>
      {children}
      {steps.length > 0 && (
        <ol>
          {steps.map(step => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      )}
      {note && <p className="note">{note}</p>}
    </section>
  )
}
