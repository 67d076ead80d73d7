import './remove-button.css'
import type { MouseEvent, ReactNode } from 'react'
import { Button } from './button.tsx'

interface RemoveButtonProps {
  /** The accessible name */
  label: string
  disabled?: boolean
  onRemove: () => void
  children?: ReactNode
}

/** Takes its row out of a list. The focus goes on to the next row, or to what stands beside the list. */
export function RemoveButton({ label, disabled, onRemove, children = 'Remove' }: RemoveButtonProps) {
  function remove(event: MouseEvent<HTMLElement>) {
    const row = event.currentTarget.closest('li')
    const neighbour = row?.nextElementSibling ?? row?.previousElementSibling
    const beside = row?.closest('section')?.querySelectorAll<HTMLElement>(BESIDE_LISTS)
    const next = neighbour?.querySelector<HTMLElement>('.remove') ?? beside?.[beside.length - 1]
    next?.focus()
    onRemove()
  }
  return (
    <Button kind="quiet" className="remove" aria-label={label} disabled={disabled} onClick={remove}>
      {children}
    </Button>
  )
}

const BESIDE_LISTS = ':is(button, select, input):enabled:not(li *)'
