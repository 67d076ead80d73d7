import './popover.css'
import { type ComponentProps, useId } from 'react'
import { IconButton } from './button.tsx'

interface PopoverProps extends ComponentProps<'div'> {
  id: string
  label: string
}

/**
 * Opened by any button whose `popoverTarget` is its id, and placed beside that button. Escape and a press elsewhere
 * close it, and the focus returns to the button.
 */
export function Popover({ label, className = '', ...rest }: PopoverProps) {
  // biome-ignore lint/a11y/useSemanticElements: a fieldset is for controls, this holds mostly words
  return <div {...rest} popover="auto" role="group" aria-label={label} className={`popover ${className}`} />
}

interface HintProps extends Omit<ComponentProps<'div'>, 'id'> {
  /** The accessible name of the button, and of what it opens unless that has a `title`. */
  label: string
}

/** ⓘ: what stands behind a word, for whoever asks. In rows it recedes until the row is pointed at or has the focus. */
export function Hint({ label, title = label, ...rest }: HintProps) {
  const id = useId()
  return (
    <>
      <IconButton icon="info" label={label} className="hint" popoverTarget={id} />
      <Popover {...rest} id={id} label={title} />
    </>
  )
}
