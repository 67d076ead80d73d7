import './section.css'
import { type ReactNode, useId } from 'react'
import { Sign } from '../look/sign.tsx'

interface SectionProps {
  title: string
  /** Stands at the right end of the heading: a short note, a count, a link. */
  aside?: ReactNode
  /** The accessible name where the title alone does not say enough. */
  label?: string
  children: ReactNode
}

/** A heading, a hairline, and what belongs to it. */
export function Section({ title, aside, label, children }: SectionProps) {
  const id = useId()
  return (
    <section className="section" aria-label={label} aria-labelledby={label ? undefined : id}>
      <div className="section-head">
        <h3 id={id}>{title}</h3>
        {aside}
      </div>
      {children}
    </section>
  )
}

interface FoldProps {
  title: ReactNode
  aside?: ReactNode
  open?: boolean
  /** Folds of one name close each other. */
  name?: string
  children: ReactNode
}

/** A section that opens. */
export function Fold({ title, aside, open = false, name, children }: FoldProps) {
  return (
    <details className="section fold" open={open} name={name}>
      <summary className="section-head">
        <h3>
          <Sign name="right" />
          {title}
        </h3>
        {aside}
      </summary>
      {children}
    </details>
  )
}

/** Short sections side by side, one under the other where there is no room. */
export function Columns({ children }: { children: ReactNode }) {
  return <div className="columns">{children}</div>
}
