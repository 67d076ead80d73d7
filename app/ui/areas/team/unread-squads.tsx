import { AlertBanner } from '../../pieces/message.tsx'

/** Why there is no team and no gear to choose: the game may not have been read, or a file may be damaged. */
export function UnreadSquads({ accountId, error }: { accountId: number; error: string }) {
  return (
    <AlertBanner tone="error">
      <p>Team and gear can’t be read: {error}</p>
      <p>
        If it stays so, mend what is damaged of <code className="mono">squad-gear-areas/{accountId}.json</code> and{' '}
        <code className="mono">squad-gear/squads.json</code> in Corvane’s data folder. Nothing resets them by itself.
      </p>
    </AlertBanner>
  )
}
