import './crypts.css'
import { validatedSource } from '../../feeds/account-identity.ts'
import { useFactionWarsPolicy } from '../../feeds/area-policies.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { liveryStyle } from '../../look/heraldry.ts'
import { StatusLine } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { FACTION_CRYPTS } from '../../words/factions.ts'
import { PolicyTroubles, UnreadPolicy } from '../unread-policy.tsx'
import { CRYPT_CHOICES, cryptChoiceValue, withCryptChoice } from './crypts.ts'

/** Fifteen crests, dark without a stage. */
export function CryptStages({ client }: { client: Client }) {
  const { accountId, identity, open } = validatedSource(client)
  const policy = useFactionWarsPolicy(accountId, identity, open)
  const { value, busy, error, change } = policy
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
      <ul className="crypts">
        {FACTION_CRYPTS.map(({ id, faction, name }) => {
          const choice = cryptChoiceValue(value.crypts.find(rule => rule.cryptId === id))
          return (
            <li key={id} data-crypt={id} data-lit={choice !== '' || undefined} style={liveryStyle(faction)}>
              <i className="crest" data-crest={faction} aria-hidden="true" />
              <b aria-hidden="true">{name}</b>
              <Select
                aria-label={`${name} stage`}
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
  )
}
