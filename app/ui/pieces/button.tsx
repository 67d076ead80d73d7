import './button.css'
import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import { Icon } from '../look/icon.tsx'
import type { IconName } from '../look/icons.ts'
import { handingOnFocus } from './hand-on-focus.ts'

interface ButtonProps extends ComponentProps<'button'> {
  /** `main` is the one filled button of a panel, `quiet` has no face until it is pointed at. */
  kind?: 'plain' | 'main' | 'quiet'
  icon?: IconName
  /** Waits for its answer: keeps the focus and ignores presses. */
  busy?: boolean
}

/** When its press takes it away or disables it, the focus goes on to what comes next. */
export function Button({ kind = 'plain', icon, busy = false, className = '', children, ...rest }: ButtonProps) {
  return (
    <button type="button" {...rest} {...whileBusy(busy, rest)} className={`button ${kind} ${className}`}>
      {icon && <Icon name={icon} />}
      {children}
    </button>
  )
}

interface IconButtonProps extends Omit<ButtonProps, 'children' | 'icon'> {
  icon: IconName
  label: string
}

/** An icon alone. Its label is its accessible name and, unless `title` says more, its tooltip. */
export function IconButton({ label, className = '', ...rest }: IconButtonProps) {
  return <Button kind="quiet" aria-label={label} title={label} {...rest} className={`square ${className}`} />
}

/** Buttons side by side */
export function Actions({ children }: { children: ReactNode }) {
  return <div className="actions">{children}</div>
}

/** Leads to another view. */
export function LinkButton({ className = '', children, ...rest }: ComponentProps<'button'>) {
  return (
    <button type="button" {...rest} className={`link ${className}`}>
      {children}
      <Icon name="right" />
    </button>
  )
}

/** A disabled button would drop the focus on the way to its answer. */
function whileBusy(busy: boolean, { onClick }: ComponentProps<'button'>) {
  if (!busy) return { onClick: onClick && handingOnFocus(onClick) }
  return { 'aria-disabled': true, 'aria-busy': true, onClick: ignore }
}

function ignore(event: MouseEvent) {
  event.preventDefault()
}
