import type { ActionRun, SummaryEvent } from '../../shared/action-runs.ts'
import { fits, having, integer, string } from '../../shared/shape.ts'
import { instantOf, lastMidnight, utcDay } from '../../shared/time.ts'
import type { Client } from '../feeds/workspace-mirror.ts'

/** Null where no fight of the day was recorded. */
interface ArenaWins {
  classic: number | null
  tag: number | null
  live: number | null
}

/** A fight that several runs report counts once. */
export function arenaWinsToday(client: Client, runs: ActionRun[], now: number): ArenaWins {
  const won = { classic: new Map<string, boolean>(), tag: new Map<string, boolean>() }
  for (const { accountId, summaries = [] } of runs)
    for (const summary of summaries) {
      const fight = fightOf(summary)
      const endedAt = instantOf(fight?.finishedAt)
      const isOfToday = endedAt >= lastMidnight(now) && endedAt <= now
      if (fight?.accountId === accountId && isOfToday && SETTLED.includes(fight.result))
        won[fight.arena].set(fight.id, fight.result === 'win')
    }
  const { dailyLiveArenaWins } = client
  return {
    classic: winsOf(won.classic),
    tag: winsOf(won.tag),
    live: dailyLiveArenaWins?.day === utcDay(now) ? dailyLiveArenaWins.wins : null,
  }
}

const SETTLED = ['win', 'loss', 'draw']

const facts = { accountId: integer, result: string, finishedAt: string }
const classicFight = having({ ...facts, battleId: string })
const tagSeries = having({ ...facts, attemptId: string })

function fightOf({ kind, battle, series }: SummaryEvent) {
  if (kind === 'arena-fight' && fits(classicFight, battle))
    return { ...battle, arena: 'classic', id: battle.battleId } as const
  if (kind === 'tag-arena-series' && fits(tagSeries, series))
    return { ...series, arena: 'tag', id: series.attemptId } as const
  return null
}

function winsOf(fights: Map<string, boolean>): number | null {
  return fights.size > 0 ? [...fights.values()].filter(isWon => isWon).length : null
}
