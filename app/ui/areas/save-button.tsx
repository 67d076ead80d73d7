import type { Unsaved } from '../feeds/unsaved.ts'
import { Actions, Button } from '../pieces/button.tsx'
import { StatusLine } from '../pieces/message.tsx'

interface SaveButtonProps {
  draft: Pick<Unsaved<object>, 'isChanged' | 'isSaved'>
  busy: boolean
  /** Why nothing can be saved stands elsewhere. */
  disabled?: boolean
  children: string
}

/** Submits a form whose edits are saved together, and says when that is done. */
export function SaveButton({ draft: { isChanged, isSaved }, busy, disabled = false, children }: SaveButtonProps) {
  return (
    <Actions>
      <Button kind="main" type="submit" busy={busy} disabled={disabled || !isChanged}>
        {busy ? 'Saving…' : children}
      </Button>
      <StatusLine state="done">{isSaved && !busy && 'Saved'}</StatusLine>
    </Actions>
  )
}
