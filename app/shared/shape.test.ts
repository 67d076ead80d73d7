import assert from 'node:assert/strict'
import test from 'node:test'
import {
  either,
  faultText,
  integer,
  integerIn,
  list,
  nullable,
  oneOf,
  optional,
  record,
  string,
  where,
} from './shape.ts'

const squad = record({
  name: string,
  heroes: list(record({ id: integer, rank: nullable(integerIn(1, 6)) }), { max: 3, distinct: hero => hero.id }),
  area: either(oneOf('arena', 'tower'), integer),
  note: optional(string),
  turns: optional(where(integerIn(1, 9), 'an odd number', turns => turns % 2 === 1)),
})
const good = { name: 'A', heroes: [{ id: 7, rank: 6 }], area: 'arena' }
const { name: _, ...nameless } = good

const cases: [text: string | null, value: unknown][] = [
  [null, good],
  [null, { note: 'x', area: 5, heroes: [], name: '' }],
  ['squad is not an object', [good]],
  ['missing member squad.name', nameless],
  ['unknown member squad.extra', { ...nameless, extra: 1 }],
  ['unknown member squad.__proto__', JSON.parse('{ "__proto__": 1 }')],
  ['missing member squad.heroes', { name: 5, area: 'arena', note: 'x' }],
  ['squad.note is not a string', { ...good, note: undefined }],
  ['squad.heroes is not an array', { ...good, heroes: null }],
  ['squad.heroes does not hold 0 to 3 entries', { ...good, heroes: [1, 2, 3, 4] }],
  ['squad.heroes holds an entry twice', { ...good, heroes: [3, 5, 3].map(id => ({ id, rank: null })) }],
  ['squad.heroes[1].rank is not an integer in 1..6', { ...good, heroes: [good.heroes[0], { rank: 7, id: 1 }] }],
  ['squad.heroes[0].id is not an integer', { area: 'moon', heroes: [{ rank: 7, id: 1.5 }], name: '' }],
  [null, { ...good, turns: 3 }],
  ['squad.turns is not an odd number', { ...good, turns: 4 }],
  ['squad.turns is not an integer in 1..9', { ...good, turns: 11 }],
  ['squad.area is not an integer', { ...good, area: 'moon' }],
]

for (const [text, value] of cases)
  test(`shape: ${text ?? `${JSON.stringify(value)} fits`}`, () => assert.equal(faultText(squad, value, 'squad'), text))
