import { useCallback, useEffect, useState } from 'react'
import type { AccountIdentity } from '../../../shared/observation.ts'
import { type CampaignTeam, campaignTeam } from '../../../shared/settings/campaign-team.ts'
import { INT32_MAX, integerIn, list, nullable, record } from '../../../shared/shape.ts'
import { useAccountPolicy } from '../../feeds/account-policy.ts'
import { useCommand } from '../../feeds/command.ts'
import { isEqual } from '../../feeds/keep-equal.ts'
import { useLast, useSteady } from '../../feeds/keyed.ts'
import { useListenable } from '../../feeds/listenable.ts'
import { usePolicyGate } from '../../feeds/policy-gate.ts'
import { Drafts } from '../../feeds/unsaved.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { Actions, Button } from '../../pieces/button.tsx'
import { EditorFoot } from '../../pieces/editor/area-editor.tsx'
import { AlertBanner, EmptyFamilyNote, Loading, Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { UnsavedNote } from '../save-button.tsx'
import { CampaignSlots } from './campaign-slots.tsx'

/** Null is the game’s own team. */
interface SavedTeam {
  slots: CampaignTeam | null
}

interface TeamChoice {
  /** What was saved when the operator began to choose */
  replaced: SavedTeam
  slots: CampaignTeam
}

const choices = new Drafts<TeamChoice>(
  'campaign-team',
  record({
    replaced: record({ slots: nullable(campaignTeam) }),
    slots: list(integerIn(0, INT32_MAX), { min: 4, max: 4 }),
  }),
)
const NOBODY: CampaignTeam = [0, 0, 0, 0]

/** Who fights the daily Campaign battles. */
export function CampaignTeamSettings({ client }: { client: Client }) {
  const { identity } = client
  const isOpen = usePolicyGate(client).length === 0
  return (
    <Section title="Campaign daily team">
      {!isOpen && <EmptyFamilyNote>Waiting for a fresh account read.</EmptyFamilyNote>}
      {identity && <CampaignTeamEditor identity={identity} isOpen={isOpen} />}
    </Section>
  )
}

function CampaignTeamEditor({ identity, isOpen }: { identity: AccountIdentity; isOpen: boolean }) {
  const team = useSavedTeam(identity, isOpen)
  const saved = team.value
  const { busy, refusal, send, forget } = useCommand()
  const draft = choices.of(identity.accountId)
  const choice = useListenable(draft)
  const slots = saved?.slots
  const error = refusal ?? team.error
  const isUnreadable = saved === null && team.error?.includes('CAMPAIGN_TEAM_UNAVAILABLE')

  // The same team that is only read again is no save.
  const lastSaved = useSteady(useLast(saved))
  useEffect(() => {
    if (!lastSaved) return
    // A save, from wherever it comes, ends the choice, and with it what was refused before.
    forget()
    if (draft.state && !isEqual(draft.state.replaced, lastSaved)) draft.renew(null)
  }, [lastSaved, draft, forget])

  const choose = useCallback(
    (slot: number, heroId: number) => {
      if (draft.state) draft.renew({ ...draft.state, slots: draft.state.slots.with(slot, heroId) })
    },
    [draft],
  )

  async function save(slots: CampaignTeam) {
    if (await send(() => window.api.saveCampaignTeam(identity, slots))) draft.renew(null)
  }

  function cancel() {
    draft.renew(null)
    forget()
  }

  const clear = () => send(() => window.api.clearCampaignTeam(identity))
  const clearButton = (slots || isUnreadable) && (
    <Button kind="quiet" busy={busy} disabled={!isOpen} onClick={clear}>
      Use game team
    </Button>
  )
  return (
    <>
      <EditorFoot>{error !== null && <AlertBanner tone="error">{error}</AlertBanner>}</EditorFoot>
      {saved === null && error === null && isOpen && <Loading>Loading saved team…</Loading>}
      {slots === null && <p>Uses the game’s team and leveling rules.</p>}
      {slots && <p>Saved slots {slots.join(' · ')}. Campaign fights with them.</p>}
      <Note>Choose four owned champions in order. Saving does not start the account.</Note>
      {choice ? (
        <CampaignSlots
          identity={identity}
          slots={choice.slots}
          isOpen={isOpen}
          busy={busy}
          onChoose={choose}
          onSave={save}
          onCancel={cancel}
        >
          {clearButton}
        </CampaignSlots>
      ) : (
        <Actions>
          <Button
            disabled={!isOpen || saved === null}
            onClick={() => saved && draft.renew({ replaced: saved, slots: saved.slots ?? NOBODY })}
          >
            Choose team
          </Button>
          {clearButton}
        </Actions>
      )}
      <UnsavedNote isChanged={choice !== null && !isEqual(choice.slots, choice.replaced.slots ?? NOBODY)} />
    </>
  )
}

/** Read again after each time in which the account could not be asked. */
function useSavedTeam(identity: AccountIdentity, isOpen: boolean) {
  const [gate, setGate] = useState({ isOpen, openings: 0 })
  if (gate.isOpen !== isOpen) setGate({ isOpen, openings: gate.openings + Number(isOpen) })
  return useAccountPolicy<SavedTeam>({
    accountId: identity.accountId,
    identity: `${identity.pid}:${identity.sessionId}:${gate.openings}`,
    open: isOpen,
    policy: 'campaign-team',
    load: async () => ({ slots: await window.api.getCampaignTeam(identity) }),
    notification: slots => ({ slots: slots as CampaignTeam | null }),
  })
}
