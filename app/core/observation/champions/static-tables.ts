import type { AuraRecord } from '../../../shared/champions.ts'
import { MessagePackReader } from './message-pack-reader.ts'

/** What the game's static data says about champion types, by type id. */
interface HeroTable {
  grades: Map<number, number>
  names: Map<number, string>
  auras: Map<number, AuraRecord[]>
}

export interface StaticTables {
  /** The game's texts by their keys. */
  texts: Map<string, string>
  heroes: HeroTable
}

interface HeroType {
  id: number
  grade: number
  name: string | null
  auras: AuraRecord[]
}

/** Amounts of auras are fixed-point numbers. */
const FIXED_SCALE = 2 ** 32
const AMOUNT_TOLERANCE = 0.05

/** Reads the two tables that matter and passes over all else; null when anything in them is wrong. */
export function readStaticTables(data: Buffer): StaticTables | null {
  const reader = new MessagePackReader(data)
  const tables: Partial<StaticTables> = {}
  try {
    reader.members(name => {
      if (name === 'ca') tables.texts = readTexts(reader)
      else if (name === 'h.') tables.heroes = readHeroes(reader)
      else reader.skip()
    })
  } catch {
    return null
  }
  const { texts, heroes } = tables
  return texts && heroes ? { texts, heroes } : null
}

function readTexts(reader: MessagePackReader): Map<string, string> {
  const texts = new Map<string, string>()
  reader.members(key => {
    const text = reader.textOrSkip()
    if (text !== null) texts.set(key, text)
  })
  return texts
}

function readHeroes(reader: MessagePackReader): HeroTable {
  const found: HeroTable[] = []
  reader.members(name => {
    if (name === 'h' && !found.length) found.push(readHeroTypes(reader))
    else reader.skip()
  })
  return found[0] ?? refuse('There are no hero types.')
}

function readHeroTypes(reader: MessagePackReader): HeroTable {
  const table: HeroTable = { grades: new Map(), names: new Map(), auras: new Map() }
  for (let left = reader.elements(); left > 0; left--) {
    const { id, grade, name, auras } = readHeroType(reader)
    table.grades.set(id, grade)
    if (name?.trim()) table.names.set(id, name)
    if (auras.length) table.auras.set(id, auras)
  }
  return table
}

function readHeroType(reader: MessagePackReader): HeroType {
  const hero: HeroType = { id: 0, grade: 0, name: null, auras: [] }
  reader.members(name => {
    if (name === 'i') hero.id = reader.unsigned()
    else if (name === 'g') hero.grade = reader.unsigned()
    else if (name === 'hn') hero.name = readDisplayName(reader)
    else if (name === 'ls') hero.auras = readAuras(reader)
    else reader.skip()
  })
  return hero.id > 0 && hero.grade >= 1 && hero.grade <= 6 ? hero : refuse('A hero type lacks its id or grade.')
}

function readDisplayName(reader: MessagePackReader): string | null {
  const names: { display?: string | null } = {}
  if (!reader.nil()) {
    reader.members(name => {
      if (name === 'd') names.display = reader.textOrSkip()
      else reader.skip()
    })
  }
  return names.display ?? null
}

function readAuras(reader: MessagePackReader): AuraRecord[] {
  if (reader.nil()) return []
  return Array.from({ length: reader.elements() }, () => readAura(reader))
}

function readAura(reader: MessagePackReader): AuraRecord {
  const aura: Partial<AuraRecord> & { fixedPoint?: number } = {}
  const limit = () => (reader.nil() ? null : reader.integer())
  reader.members(name => {
    if (name === 'p') aura.stat = reader.unsigned()
    else if (name === 'b') aura.isFlat = reader.boolean()
    else if (name === 'm') aura.fixedPoint = reader.integer()
    else if (name === 'a') aura.area = limit()
    else if (name === 'e') aura.element = limit()
    else if (name === 'f') aura.faction = limit()
    else if (name === 'r') aura.rarity = limit()
    else reader.skip()
  })
  const { stat, isFlat, fixedPoint, area = null, element = null, faction = null, rarity = null } = aura
  if (stat === undefined || isFlat === undefined || fixedPoint === undefined)
    refuse('An aura lacks its stat or amount.')
  return { stat, amount: wholeAmount(fixedPoint, isFlat), isFlat, area, element, faction, rarity }
}

function wholeAmount(fixedPoint: number, isFlat: boolean): number {
  const exact = (fixedPoint / FIXED_SCALE) * (isFlat ? 1 : 100)
  const amount = Math.round(exact)
  return amount > 0 && Math.abs(amount - exact) <= AMOUNT_TOLERANCE ? amount : refuse('An aura has an odd amount.')
}

function refuse(reason: string): never {
  throw new Error(reason)
}
