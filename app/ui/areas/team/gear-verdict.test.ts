import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { GearSquad, SquadGearObservation, SquadGearSelection } from '../../../shared/squad-gear.ts'
import { judgeGear } from './gear-verdict.ts'

interface Case {
  name: string
  area?: string
  selection?: Partial<SquadGearSelection>
  current?: number[] | null
  /** How many artifacts each member of the squad brings; null: the squad is gone. */
  squad?: Record<number, number> | null
  says: RegExp
  blocks?: boolean
}

const cases: Case[] = [
  { name: 'nothing is asked for', selection: { squadId: null }, says: /^Current gear remains/ },
  { name: 'the squad is gone', squad: null, says: /^Selected squad is unavailable/, blocks: true },
  { name: 'the team is not read', current: null, says: /^The bot checks the active Raid team/ },
  { name: 'an arena team is not read', area: 'classic-arena', current: null, says: /including partial sets/ },
  { name: 'the team is empty', current: [], says: /^Champion coverage is unavailable/, blocks: true },
  { name: 'all fits', squad: { 1: 9, 2: 0 }, says: /^Exact team match/ },
  {
    name: 'somebody lacks and somebody is too many',
    squad: { 1: 9, 3: 9 },
    says: /Missing champions: Type 20\. Extra champions: Unknown champion \(Raid ID 3\)\.$/,
    blocks: true,
  },
  {
    name: 'a champion of the arena has no artifact',
    area: 'classic-arena',
    squad: { 1: 9, 2: 0 },
    says: /^Coverage: 1\/2 champions\. Current gear stays equipped for Type 20\.$/,
  },
  { name: 'nobody in the arena is covered', area: 'classic-arena', squad: { 3: 9 }, says: /0\/2/, blocks: true },
  {
    name: 'the rounds of the Tag Team Arena overlap',
    area: 'tag-team-arena',
    selection: { teamId: '101,102,102' },
    says: /^Champion coverage is unavailable/,
    blocks: true,
  },
]

for (const { name, area = 'demon-lord', selection, current = [1, 2], squad = { 1: 9 }, says, blocks = false } of cases)
  test(`Gear is judged when ${name}`, () => {
    const members = Object.entries(squad ?? {}).map(([heroId, pieces]) => ({
      heroId: Number(heroId),
      artifactIds: Array(pieces).fill(1),
    }))
    const verdict = judgeGear({
      area,
      selection: { teamId: null, squadId: 'squad', liveScope: 'tags', ...selection },
      observation: {
        teams: [],
        currentHeroIds: current,
        heroTypes: { 1: 10, 2: 20 },
      } as unknown as SquadGearObservation,
      squad: squad ? ({ members } as unknown as GearSquad) : undefined,
      nameOf: typeId => `Type ${typeId}`,
    })
    assert.match(verdict.sentence, says)
    assert.equal(verdict.isBlocked ?? false, blocks)
  })
