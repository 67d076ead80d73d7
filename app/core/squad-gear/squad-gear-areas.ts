import { readFileSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import { cryptId } from '../../shared/settings/faction-wars.ts'
import { fits, isRecord } from '../../shared/shape.ts'
import type { SquadGearSelection } from '../../shared/squad-gear.ts'
import { writePatiently } from '../files/durable-file.ts'
import { deepFreeze, type ParsedFile } from '../files/file-cache.ts'
import { AccountFiles, isAccountId } from '../settings/account-files.ts'

/** What is assigned to an account's areas, by their keys. */
export type AreaSelections = Readonly<Record<string, Readonly<SquadGearSelection>>>

const VERSION = 1
const TEAMS = 15
const MAX_IDENTIFIER = 400
const NOTHING_ASSIGNED: Readonly<SquadGearSelection> = deepFreeze({ teamId: null, squadId: null, liveScope: 'tags' })

/** Every area with the number of the first of its fifteen saved teams; null where no team can be assigned. */
const firstTeams: ReadonlyMap<string, number | null> = new Map([
  ['classic-arena', 101],
  ['tag-team-arena', 101],
  ['live-arena', 101],
  ['iron-twins', 1101],
  ['doom-tower', 401],
  ['doom-tower:secret-room', 401],
  ['demon-lord', 1],
  ['grim-forest', 1],
  ['cursed-city', 1],
  ['campaign-quest', 1],
  ['faction-wars', null],
  ...regions(
    'faction-wars',
    numbers(501, 516).filter(id => fits(cryptId, id)),
    201,
  ),
  ...regions('dungeons-keeps', numbers(206, 209), 1501),
  ...regions('dungeons-keeps', numbers(216, 217), 1301),
  ...regions('hydra', numbers(701, 715), null),
  ...regions('chimera', numbers(801, 815), null),
])

function regions(area: string, ids: number[], firstTeam: number | null): [string, number | null][] {
  return ids.map(id => [`${area}:${id}`, firstTeam])
}

function numbers(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}

export function validateArea(area: unknown): string {
  if (typeof area !== 'string' || !firstTeams.has(area)) throw new Error('Unknown squad gear area.')
  return area
}

/** The number of the assigned team: 0 for none, null for one that the area cannot have. */
export function presetOf(area: string, teamId: string | null): number | null {
  const first = firstTeams.get(area) ?? null
  if (teamId === null || first === null) return 0
  const preset = /^[1-9]\d*$/.test(teamId) ? Number(teamId) : 0
  return preset >= first && preset < first + TEAMS ? preset : null
}

export function validateSelection(value: unknown, area: string): SquadGearSelection {
  const { teamId, squadId, liveScope } = isRecord(value) && Object.keys(value).length === 3 ? value : {}
  if (liveScope !== 'tags' && (liveScope !== 'preset' || area !== 'live-arena'))
    throw new Error('Invalid team and squad gear selection.')
  return { teamId: identifier(teamId), squadId: identifier(squadId), liveScope }
}

function identifier(value: unknown): string | null {
  if (value === null) return null
  const isText = typeof value === 'string' && value.length <= MAX_IDENTIFIER && value.trim() !== ''
  if (!isText || [...value].some(character => character < ' ' || character === '\x7f'))
    throw new Error('Invalid team or squad identifier.')
  return value
}

export function selectionOf(selections: AreaSelections, area: string): Readonly<SquadGearSelection> {
  return selections[validateArea(area)] ?? NOTHING_ASSIGNED
}

/** Which team and which gear each account uses in each area. */
export class SquadGearAreas {
  readonly #files: AccountFiles<AreaSelections>

  constructor(root: string) {
    this.#files = new AccountFiles(root, '.json', (path, accountId) => () => selectionsIn(path, accountId))
  }

  file(accountId: number): string {
    return this.#fileOf(accountId).path
  }

  read(accountId: number): AreaSelections {
    return this.#fileOf(accountId).read() ?? {}
  }

  get(accountId: number, area: string): Readonly<SquadGearSelection> {
    return selectionOf(this.read(accountId), area)
  }

  save(accountId: number, area: string, value: unknown): SquadGearSelection {
    const key = validateArea(area)
    const selection = validateSelection(value, key)
    const areas = { ...this.read(accountId), [key]: selection }
    if (isDeepStrictEqual(selection, NOTHING_ASSIGNED)) delete areas[key]
    writePatiently(this.file(accountId), JSON.stringify({ version: VERSION, accountId, areas }))
    return selection
  }

  #fileOf(accountId: number): ParsedFile<AreaSelections> {
    if (!isAccountId(accountId)) throw new Error('Invalid squad gear account ID.')
    return this.#files.of(accountId)
  }
}

function selectionsIn(path: string, accountId: number): AreaSelections {
  const stored: unknown = JSON.parse(readFileSync(path, 'utf8'))
  if (!isRecord(stored) || stored.version !== VERSION || stored.accountId !== accountId || !isRecord(stored.areas))
    throw new Error('Stored squad gear settings are invalid.')
  // Earlier versions had one team for all dungeons.
  const entries = Object.entries(stored.areas).filter(([area]) => area !== 'dungeons-keeps')
  return Object.fromEntries(entries.map(([area, value]) => [validateArea(area), validateSelection(value, area)]))
}
