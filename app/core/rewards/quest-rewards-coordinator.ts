import type { ActionRun } from '../../shared/action-runs.ts'
import { claimableQuestIdsFromState } from '../../shared/quests/claimable-quests.ts'
import { type QuestRewardSections, SECTION_KEYS } from '../../shared/settings/quest-rewards.ts'
import { instantOf, isFreshTime } from '../../shared/time.ts'
import { retryDelay } from '../runs/retry-delay.ts'
import {
  type Attempt,
  attemptTime,
  DEFERRED_REPEAT_MS,
  idleAccounts,
  latestTerminal,
  longestAgo,
  type ReadClient,
  type RewardCheckRequest,
  type RewardFacts,
  type Runs,
} from './reward-checks.ts'

type Section = keyof QuestRewardSections

/** Claims finished quests in the sections that the operator chose. */
export function collectRequest(
  facts: RewardFacts,
  settingsOf: (accountId: number) => QuestRewardSections,
): RewardCheckRequest | null {
  return longestAgo(idleAccounts(facts.clients, facts.now).flatMap(client => claimOf(client, facts, settingsOf)))
}

function claimOf(
  { identity, snapshot }: ReadClient,
  { runsOf, now }: RewardFacts,
  settingsOf: (accountId: number) => QuestRewardSections,
): Attempt[] {
  const { accountId } = identity
  const claimable = claimableQuestIdsFromState(snapshot.state)
  if (!claimable) return []
  const claims = runsOf(accountId).filter(run => run.action === 'quest-claim-all')
  const last = latestTerminal(claims, { accountId, action: 'quest-claim-all', now })
  // Only a newer read shows what the last claim left.
  if (last && instantOf(snapshot.captured_utc) <= instantOf(attemptTime(last))) return []
  const settings = settingsOf(accountId)
  const isDue = (section: Section) =>
    settings[section] && claimable[section].length > 0 && !isLeftAlone(claims, section, claimable[section], now)
  const sections = SECTION_KEYS.filter(isDue)
  return sections.length > 0 ? [{ request: { ...identity, action: 'quest-claim-all', sections }, last }] : []
}

function isLeftAlone(claims: Runs, section: Section, quests: number[], now: number): boolean {
  const recent = claims.filter(run => isFreshTime(attemptTime(run), now, DEFERRED_REPEAT_MS))
  return recent.some(run => aimedAt(run, section, quests)) || quests.every(id => wasInVain(claims, section, id, now))
}

/** A reward that stays after each claim is asked for less and less often. */
function wasInVain(claims: Runs, section: Section, quest: number, now: number): boolean {
  const tries = claims.filter(run => run.questRewardTargets?.[section]?.includes(quest))
  const last = tries.at(-1)
  return last !== undefined && isFreshTime(attemptTime(last), now, retryDelay(tries.length - 1))
}

/** A claim that does not say at which quests it aimed may have aimed at these. */
function aimedAt({ questRewardTargets }: Readonly<ActionRun>, section: Section, quests: number[]): boolean {
  if (!questRewardTargets) return true
  const aimed = questRewardTargets[section]
  return aimed === null || (aimed?.some(id => quests.includes(id)) ?? false)
}
