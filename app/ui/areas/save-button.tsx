import type { Unsaved } from '../feeds/unsaved.ts'
import { Actions, Button } from '../pieces/button.tsx'
import { EditorFoot } from '../pieces/editor/area-editor.tsx'
import { StatusLine } from '../pieces/message.tsx'
import { StateLabel } from '../pieces/state.tsx'

interface SaveButtonProps {
  draft: Pick<Unsaved<object>, 'isChanged' | 'isSaved' | 'discard'>
  busy: boolean
  /** Why nothing can be saved stands elsewhere. */
  disabled?: boolean
  children: string
}

/** Submits a form whose edits are saved together, and says when that is done. */
export function SaveButton({ draft, busy, disabled = false, children }: SaveButtonProps) {
  const { isChanged, isSaved, discard } = draft
  return (
    <>
      <Actions>
        <Button
          kind="main"
          type="submit"
          busy={busy}
          disabled={disabled || !(isChanged || isSaved)}
          // Unlike a disabled one it keeps the focus of whoever has just pressed it.
          aria-disabled={isSaved || undefined}
        >
          {busy ? 'Saving…' : children}
        </Button>
        <StatusLine state="done">{isSaved && !busy && 'Saved'}</StatusLine>
      </Actions>
      <UnsavedNote isChanged={isChanged} onDiscard={discard} />
    </>
  )
}

interface UnsavedNoteProps {
  isChanged: boolean
  /** Absent where the editor has a control of its own for that */
  onDiscard?: () => void
}

/** Edits wait for their Save button, which may be out of sight. They are kept when the editor closes. */
export function UnsavedNote({ isChanged, onDiscard }: UnsavedNoteProps) {
  return (
    <EditorFoot>
      {isChanged && (
        <Actions>
          <StateLabel state="missed">Changes are not saved yet</StateLabel>
          {onDiscard && <Button onClick={onDiscard}>Discard changes</Button>}
        </Actions>
      )}
    </EditorFoot>
  )
}
