import './crypts.css'
import { accountOf } from '../../../shared/snapshot/reading.ts'
import { useFactionWarsPolicy } from '../../feeds/area-policies.ts'
import { useTimed } from '../../feeds/window-clock.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { liveryStyle } from '../../look/heraldry.ts'
import { openFactionWarsKeyIds } from '../../overview/key-stocks.ts'
import { StatusLine } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { StateLabel } from '../../pieces/state.tsx'
import { FACTION_CRYPTS } from '../../words/factions.ts'
import { FirstStep } from '../first-step.tsx'
import { PolicyTroubles, UnreadPolicy } from '../unread-policy.tsx'
import { CRYPT_CHOICES, cryptChoiceValue, withCryptChoice } from './crypts.ts'

/** Fifteen crests, dark without a stage. */
export function CryptStages({ client }: { client: Client }) {
  const policy = useFactionWarsPolicy(client)
  const { value, open, busy, error, change } = policy
  const openCrypts = useOpenCrypts(client)
  if (!value)
    return (
      <UnreadPolicy
        policy={policy}
        open={open}
        select="Select a validated account to configure Crypts."
        loading="Loading Faction Wars settings…"
      />
    )
  return (
    <>
      <FirstStep isDone={value.crypts.length > 0}>Faction Wars plays once a Crypt has a stage.</FirstStep>
      <Section
        title="Crypt stages"
        label="Faction Wars crypt settings"
        aside={<StatusLine>{busy && 'Saving…'}</StatusLine>}
      >
        <PolicyTroubles open={open} error={error} failure="Stage change could not be saved." />
        <p>
          Changes save automatically. Factions set to No stage are skipped. Configure a cleared boss stage for the boss
          quest.
        </p>
        {openCrypts.length > 0 && (
          <p aria-hidden="true">
            <StateLabel state="ready">Open today</StateLabel>
          </p>
        )}
        <ul className="crypts">
          {FACTION_CRYPTS.map(({ id, faction, name }) => {
            const isOpenToday = openCrypts.includes(id)
            const choice = cryptChoiceValue(value.crypts.find(rule => rule.cryptId === id))
            return (
              <li key={id} data-crypt={id} data-lit={choice !== '' || undefined} style={liveryStyle(faction)}>
                <i className="crest" data-crest={faction} aria-hidden="true" />
                <b aria-hidden="true">{isOpenToday ? <StateLabel state="ready">{name}</StateLabel> : name}</b>
                <Select
                  aria-label={`${name} stage`}
                  aria-description={isOpenToday ? 'Open today' : undefined}
                  aria-busy={busy || undefined}
                  value={choice}
                  options={CRYPT_CHOICES}
                  disabled={!open}
                  onChange={next =>
                    next !== choice && change(({ crypts }) => ({ crypts: withCryptChoice(crypts, id, next) }))
                  }
                />
              </li>
            )
          })}
        </ul>
      </Section>
    </>
  )
}

/** Those that can be fought today; none while the game has not told it. */
function useOpenCrypts({ result }: Client): number[] {
  const schedule = accountOf(result)?.FactionWars
  const crypts = useTimed(now => openFactionWarsKeyIds(schedule, now)?.join() ?? '')
  return crypts ? crypts.split(',').map(Number) : []
}
