import { Button } from '../pieces/button.tsx'
import { Dialog } from '../pieces/dialog.tsx'

export type FactionWarsAnswer = 'as-moved' | 'below' | 'cancelled'

/** Asked when the crypts would come before the arena that earns their bonus keys. */
export function FactionWarsOrderDialog({ onAnswer }: { onAnswer: (answer: FactionWarsAnswer) => void }) {
  return (
    <Dialog
      label="Faction Wars run order"
      onCancel={() => onAnswer('cancelled')}
      actions={
        <>
          <Button kind="quiet" onClick={() => onAnswer('as-moved')}>
            Understood
          </Button>
          <Button data-first-focus onClick={() => onAnswer('cancelled')}>
            Cancel
          </Button>
          <Button kind="main" onClick={() => onAnswer('below')}>
            Move Below
          </Button>
        </>
      }
    >
      To ensure that faction wars is run using the bonus crypt keys from advanced quests it is recommended to keep it
      below tag arena in the run order
    </Dialog>
  )
}
