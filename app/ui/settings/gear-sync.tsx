import { messageOf } from '../../shared/message-of.ts'
import type { SquadGearProvider } from '../../shared/squad-gear.ts'
import { useAnswer } from '../feeds/answer.ts'
import { useCommand } from '../feeds/command.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Actions, Button } from '../pieces/button.tsx'
import { AlertBanner, EmptyFamilyNote, Loading, Note } from '../pieces/message.tsx'
import { Section } from '../pieces/section.tsx'
import { IMPORT_SOURCES } from '../words/squads.ts'

/** Where the account’s squads and their gear come from. */
export function GearSync({ client }: { client: Client | null }) {
  const accountId = client?.identity?.accountId
  const { getSquadGearImports, syncSquadGear } = window.api
  const { answer, error, adopt } = useAnswer({
    about: accountId === undefined ? null : String(accountId),
    ask: () => getSquadGearImports(accountId ?? 0, false),
  })
  const { busy, refusal, send } = useCommand()
  const failure = error ?? refusal

  const syncAll = () => send(async () => adopt(await getSquadGearImports(accountId ?? 0, true)))

  const sync = (source: SquadGearProvider, choosesFile: boolean) =>
    send(async () => {
      if (!answer) return
      const { [source]: _, ...issues } = answer.issues
      try {
        const catalog = await syncSquadGear(accountId ?? 0, source, choosesFile)
        if (catalog) adopt({ ...answer, catalog, issues })
      } catch (failure) {
        adopt({ ...answer, issues: { ...issues, [source]: messageOf(failure) } })
      }
    })

  return (
    <Section title="Squad Gear" label="Squad Gear imports">
      <Note>Import and sync external squads for this account.</Note>
      {accountId === undefined && <EmptyFamilyNote>Waiting for an identified account.</EmptyFamilyNote>}
      {accountId !== undefined && !answer && error === null && <Loading>Importing squads…</Loading>}
      {answer && (
        <Actions>
          <Button kind="main" busy={busy} onClick={syncAll}>
            Sync imports
          </Button>
        </Actions>
      )}
      {failure !== null && <AlertBanner tone="error">{failure}</AlertBanner>}
      {answer &&
        IMPORT_SOURCES.map(({ id, name }) => {
          const link = answer.catalog.sources[id]
          const issue = answer.issues[id]
          return (
            <fieldset key={id} className="import-source" aria-label={name}>
              <b>{name}</b>
              <span>
                Expected file <code className="mono">{answer.expectedFiles[id]}</code>
              </span>
              {link && (
                <span className="mono">
                  {link.path} · Synced {link.syncedAt}
                </span>
              )}
              {(issue || !link) && <span role="status">{issue ?? 'Not connected'}</span>}
              <Actions>
                {link && (
                  <Button busy={busy} onClick={() => sync(id, false)}>
                    Sync
                  </Button>
                )}
                <Button busy={busy} onClick={() => sync(id, true)}>
                  Select file
                </Button>
              </Actions>
            </fieldset>
          )
        })}
    </Section>
  )
}
