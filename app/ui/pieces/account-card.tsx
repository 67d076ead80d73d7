import './account-card.css'
import { Children, type ComponentProps, type MouseEvent, type ReactNode } from 'react'
import { type LiveryChoice, liveryStyle } from '../look/heraldry.ts'
import { Icon } from '../look/icon.tsx'
import type { IconName } from '../look/icons.ts'
import { Track } from './measure.tsx'
import { Refusal } from './message.tsx'
import type { State } from './state.tsx'

/**
 * The cards of all accounts. Up to five hang as banners; from six on the others shrink to pennants, from ten on to
 * ribbons. The chosen one stays whole.
 */
export function AccountCards({ className = '', ...rest }: ComponentProps<'div'>) {
  const count = Children.count(rest.children)
  return (
    <div
      {...rest}
      className={`account-cards ${className}`}
      // Said here and not counted by the style sheet, which would look at all cards again whenever one changes.
      data-roomy={count <= 3 || undefined}
      data-pennants={count >= 6 || undefined}
      data-ribbons={count >= 10 || undefined}
    />
  )
}

interface AccountCardProps extends ComponentProps<'div'> {
  /** How much light the cloth receives */
  state: State
  livery?: LiveryChoice | null
  selected?: boolean
  /** A picture; without one a bust stands for it. */
  portrait?: ReactNode
  name: ReactNode
  badge: ReactNode
  /** Time left, in figures. Its `CountdownBar` goes among the children. */
  countdown?: ReactNode
  work?: ReactNode
  /** `CardMeasure`s */
  measures?: ReactNode
  /** `CardStock`s */
  stocks?: ReactNode
  stocksId?: string
  /** What happened last, where there is room for it */
  recent?: ReactNode
  /** Two buttons with words, then one or two with an icon alone */
  controls: ReactNode
  refusal?: string | null
}

/** One account as a banner of its cloth. Children stand between its work and its measures. */
export function AccountCard({
  state,
  livery = null,
  selected,
  portrait = <Icon name="bust" />,
  name,
  badge,
  countdown,
  work,
  measures,
  stocks,
  stocksId,
  recent,
  controls,
  refusal,
  className = '',
  children,
  ...rest
}: AccountCardProps) {
  const crest = livery === 'keep' ? null : livery
  return (
    <div
      {...rest}
      className={`account-card cloth ${className}`}
      style={liveryStyle(livery)}
      data-state={state}
      data-selected={selected || undefined}
    >
      {crest && <i className="crest" data-crest={crest} aria-hidden="true" />}
      <div className="card-head">
        <span className="card-portrait">{portrait}</span>
        <span className="card-name cut">{name}</span>
        {badge}
        {countdown && <span className="card-countdown">{countdown}</span>}
      </div>
      {work && <div className="card-work">{work}</div>}
      {children}
      {measures && <div className="card-measures">{measures}</div>}
      {stocks && (
        <ul id={stocksId} className="card-stocks">
          {stocks}
        </ul>
      )}
      {recent}
      <div className="card-controls" onMouseDownCapture={ignoreSecondClick} onClickCapture={ignoreSecondClick}>
        {controls}
      </div>
      {refusal && <Refusal>{refusal}</Refusal>}
    </div>
  )
}

/** The first click may have chosen the account, and so have moved the controls under the pointer. */
function ignoreSecondClick(event: MouseEvent) {
  if (event.detail < 2) return
  event.preventDefault()
  event.stopPropagation()
}

interface CardMeasureProps {
  label: string
  /** Null was not read. */
  done: number | null
  total: number | null
  title?: string
}

export function CardMeasure({ label, done, total, title }: CardMeasureProps) {
  const read = done !== null && total !== null
  const complete = read && total > 0 && done >= total
  return (
    <span className="card-measure" title={title}>
      {label}
      <b data-state={complete ? 'done' : undefined}>
        {read ? (
          `${done}/${total}`
        ) : (
          <>
            <span aria-hidden="true">?/?</span>
            <span className="spoken">unknown{title && `: ${title}`}</span>
          </>
        )}
      </b>
      <Track value={read ? done : null} max={total ?? 1} />
    </span>
  )
}

interface CardStockProps {
  icon: IconName
  /** What it is and how much, in full */
  title: string
  /** At or above what regenerates */
  capped?: boolean
  children: ReactNode
}

export function CardStock({ icon, title, capped, children }: CardStockProps) {
  return (
    <li title={title} data-capped={capped || undefined}>
      <Icon name={icon} />
      <span aria-hidden="true">{children}</span>
      <span className="spoken">{title}</span>
    </li>
  )
}
