import './champion-select.css'
import { Activity, useEffect, useMemo, useState } from 'react'
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import type { AccountPolicyState } from '../../feeds/account-policy.ts'
import { useLiveArenaPolicy } from '../../feeds/area-policies.ts'
import { usePolicyGate } from '../../feeds/policy-gate.ts'
import type { AreaPanelProps } from '../../navigation/panel-props.ts'
import { Button } from '../../pieces/button.tsx'
import { AlertBanner } from '../../pieces/message.tsx'
import { BannerTabs } from '../../pieces/tabs.tsx'
import { useChampions } from '../champions.ts'
import { BansAndLeaders } from './bans-and-leaders.tsx'
import { type DraftPool, draftPool, type RosterHero } from './draft-pool.ts'
import { PortraitsContext, useHeroPortraits } from './hero-portraits.ts'
import { PolicyNotice } from './policy-notice.tsx'
import { PoolAndRoles } from './pool-and-roles.tsx'
import { useRoster } from './roster.ts'
import { reconcileWithRoster } from './setup-changes.ts'

/** What the operator prepares: the policy, and what it makes of the account’s champions */
export interface Draft {
  policy: LiveArenaPolicy
  change: AccountPolicyState<LiveArenaPolicy>['change']
  busy: boolean
  pool: DraftPool
  /** By the champion’s own id */
  nameOf: (heroId: number) => string
  gradeOf: (heroId: number) => number | null
}

const SECTIONS = [
  { id: 'pool', label: 'Pool, Roles & Pick Order', Content: PoolAndRoles },
  { id: 'bans-leaders', label: 'Bans & Leaders', Content: BansAndLeaders },
]

/** Who is picked, banned and leads in the Live Arena. */
export function ChampionSelect({ client }: AreaPanelProps) {
  const reasons = usePolicyGate(client)
  const isOpen = reasons.length === 0
  const policy = useLiveArenaPolicy(client.identity?.accountId)
  const roster = useRoster(client.identity, isOpen)
  const draft = useDraft(policy, roster.heroes)
  const [section, setSection] = useState('pool')
  const portraits = useHeroPortraits(client.identity, isOpen, roster.heroes, draft?.pool.shown ?? NOBODY)
  const notice = <PolicyNotice client={client} policy={policy} loading="Loading Live Arena policy…" />

  return (
    <div className="setup">
      <div className="setup-bar">
        <BannerTabs
          idPrefix="live-arena-setup"
          label="Live Arena champion select sections"
          tabs={SECTIONS}
          active={section}
          onSelect={setSection}
        />
        <div className="setup-roster">
          <span className="note">{draft && roster.heroes.length > 0 ? poolLine(draft.pool) : unreadLine(reasons)}</span>
          <Button
            icon="reload"
            title={reasons.join('. ')}
            disabled={!isOpen}
            busy={roster.isLoading}
            onClick={roster.refresh}
          >
            {roster.isLoading ? 'Refreshing roster…' : 'Refresh roster'}
          </Button>
        </div>
      </div>
      <PortraitsContext value={portraits}>
        {SECTIONS.map(({ id, label, Content }) => (
          <Activity key={id} mode={id === section ? 'visible' : 'hidden'}>
            <div
              role="tabpanel"
              id={`live-arena-setup-panel-${id}`}
              aria-labelledby={`live-arena-setup-tab-${id}`}
              aria-busy={policy.busy}
            >
              <h2 className="spoken">{label}</h2>
              {draft ? <Content draft={draft} roster={roster.heroes} /> : <div className="setup-unread">{notice}</div>}
            </div>
          </Activity>
        ))}
      </PortraitsContext>
      <div className="setup-refusals">
        {draft && notice}
        {roster.error !== null && <AlertBanner tone="error">{roster.error}</AlertBanner>}
      </div>
    </div>
  )
}

const NOBODY: never[] = []

function useDraft(policy: AccountPolicyState<LiveArenaPolicy>, roster: RosterHero[]): Draft | null {
  const { value, change, busy } = policy
  const { nameOf, gradeOf } = useChampions()
  const isLoaded = value !== null
  useEffect(() => {
    if (isLoaded && roster.length > 0) void change(reconcileWithRoster(roster))
  }, [isLoaded, roster, change])
  const pool = useMemo(() => value && draftPool(value, roster), [value, roster])
  return useMemo(() => {
    if (!value || !pool) return null
    const typeOf = (heroId: number) => pool.heroes.get(heroId)?.TypeId
    return {
      policy: value,
      change,
      busy,
      pool,
      nameOf(heroId) {
        const typeId = typeOf(heroId)
        return typeId === undefined ? `Champion #${heroId}` : nameOf(typeId)
      },
      gradeOf: heroId => gradeOf(typeOf(heroId) ?? 0),
    }
  }, [value, change, busy, pool, nameOf, gradeOf])
}

function poolLine({ tagged, assigned, unassigned }: DraftPool): string {
  return `${tagged.length} tagged · ${assigned.size} assigned · ${unassigned.length} fallback`
}

function unreadLine(reasons: string[]): string {
  return reasons.join('. ') || 'Roster not loaded'
}
