import './section.css'
import { type ComponentProps, createContext, type ReactNode, use, useId, useState } from 'react'
import { Icon } from '../look/icon.tsx'

const HeadingLevel = createContext<number | undefined>(undefined)

/** A whole view in the centre. Its sections stand right under the heading of the window. */
export function Page({ children }: { children: ReactNode }) {
  return (
    <HeadingLevel value={2}>
      <div className="page">{children}</div>
    </HeadingLevel>
  )
}

interface SectionProps {
  title: string
  /** Stands at the right end of the heading: a short note, a count, a link. */
  aside?: ReactNode
  /** The accessible name where the title alone does not say enough. */
  label?: string
  /** The content can be folded away by the heading. What stands in the summary stays. */
  foldable?: boolean
  summary?: ReactNode
  id?: string
  children: ReactNode
}

/** A heading, a hairline, and what belongs to it. */
export function Section({ title, aside, label, foldable = false, summary, id, children }: SectionProps) {
  const ownId = useId()
  const prefix = id ?? ownId
  const [open, setOpen] = useState(true)
  return (
    <section id={id} className="section" aria-label={label} aria-labelledby={label ? undefined : `${prefix}-title`}>
      <div className="section-head">
        <h3 id={`${prefix}-title`} aria-level={use(HeadingLevel)}>
          {foldable ? (
            <button
              type="button"
              className="fold-head"
              aria-expanded={open}
              aria-controls={`${prefix}-content`}
              onClick={() => setOpen(!open)}
            >
              {title}
              <Icon name="right" className="fold-icon" />
            </button>
          ) : (
            title
          )}
        </h3>
        {aside}
      </div>
      {summary}
      {foldable ? (
        <div id={`${prefix}-content`} hidden={!open}>
          {children}
        </div>
      ) : (
        children
      )}
    </section>
  )
}

interface FoldProps extends Omit<ComponentProps<'details'>, 'title'> {
  title: ReactNode
  aside?: ReactNode
}

/** A section that is closed until it is wanted. Folds of one `name` close each other. */
export function Fold({ title, aside, children, ...rest }: FoldProps) {
  return (
    <details {...rest} className="section fold">
      <summary className="section-head">
        <h3 className="fold-head" aria-level={use(HeadingLevel)}>
          <Icon name="right" className="fold-icon" />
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
