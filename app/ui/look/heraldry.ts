import type { CSSProperties } from 'react'

export const FACTION_ALLIANCES = ['Telerian League', 'Gaellen Pact', 'The Corrupted', 'Nyresan Union'] as const

export interface Livery {
  name: string
  alliance: (typeof FACTION_ALLIANCES)[number]
  material: string
  surface: 'silk' | 'metal' | 'hide' | 'wood'
  /** The darkest base, the main field, the trim and the mark. */
  ground: string
  field: string
  metal: string
  mark: string
  /** Its place in the four-by-four sheets of fittings, read row by row. */
  cell: number
}

/** The liveries of the sixteen factions, in the order in which settings list them. */
export const HERALDRY = {
  'banner-lords': {
    name: 'Banner Lords',
    alliance: 'Telerian League',
    material: 'Gilt acanthus on emerald brocade',
    surface: 'silk',
    ground: '#102c24',
    field: '#096149',
    metal: '#d5a63c',
    mark: '#b8c7ca',
    cell: 0,
  },
  'high-elves': {
    name: 'High Elves',
    alliance: 'Telerian League',
    material: 'Sunburst silk in a winged gold mount',
    surface: 'silk',
    ground: '#102841',
    field: '#268de2',
    metal: '#e5ba70',
    mark: '#e6f7ff',
    cell: 1,
  },
  'sacred-order': {
    name: 'Sacred Order',
    alliance: 'Telerian League',
    material: 'Black iron on an ivory tabard',
    surface: 'metal',
    ground: '#222322',
    field: '#c9c8bd',
    metal: '#9ba4b1',
    mark: '#26252b',
    cell: 2,
  },
  barbarians: {
    name: 'Barbarians',
    alliance: 'Telerian League',
    material: 'Sun-bleached fur and ochre hide',
    surface: 'hide',
    ground: '#38291e',
    field: '#ba6518',
    metal: '#cfa45d',
    mark: '#e2cdb1',
    cell: 3,
  },
  'ogryn-tribes': {
    name: 'Ogryn Tribes',
    alliance: 'Gaellen Pact',
    material: 'Stone fittings on daubed leather',
    surface: 'hide',
    ground: '#352521',
    field: '#874933',
    metal: '#e5a342',
    mark: '#8f8b80',
    cell: 4,
  },
  lizardmen: {
    name: 'Lizardmen',
    alliance: 'Gaellen Pact',
    material: 'Spined bone on sulfur-dyed cloth',
    surface: 'hide',
    ground: '#292b12',
    field: '#ae9c14',
    metal: '#c0ac79',
    mark: '#302e1e',
    cell: 5,
  },
  skinwalkers: {
    name: 'Skinwalkers',
    alliance: 'Gaellen Pact',
    material: 'Ram horn, bone and blood-marked hide',
    surface: 'hide',
    ground: '#362b25',
    field: '#ae8a5e',
    metal: '#e0cdb2',
    mark: '#943b35',
    cell: 6,
  },
  orcs: {
    name: 'Orcs',
    alliance: 'Gaellen Pact',
    material: 'Blood-red cloth under tusked iron',
    surface: 'metal',
    ground: '#321c1a',
    field: '#ab321f',
    metal: '#bda277',
    mark: '#e7ddbf',
    cell: 7,
  },
  demonspawn: {
    name: 'Demonspawn',
    alliance: 'The Corrupted',
    material: 'Furnace light under blackened horns',
    surface: 'metal',
    ground: '#351521',
    field: '#9b2946',
    metal: '#e78137',
    mark: '#382d3d',
    cell: 8,
  },
  'undead-hordes': {
    name: 'Undead Hordes',
    alliance: 'The Corrupted',
    material: 'Spectral bone in verdigris armor',
    surface: 'metal',
    ground: '#112725',
    field: '#224f45',
    metal: '#a7de91',
    mark: '#59867e',
    cell: 9,
  },
  'dark-elves': {
    name: 'Dark Elves',
    alliance: 'The Corrupted',
    material: 'Amethyst silk and silver tracery',
    surface: 'silk',
    ground: '#271b36',
    field: '#694093',
    metal: '#d3c3e8',
    mark: '#ba9560',
    cell: 10,
  },
  'knights-revenant': {
    name: 'Knights Revenant',
    alliance: 'The Corrupted',
    material: 'Copper death mask over funeral cloth',
    surface: 'metal',
    ground: '#282320',
    field: '#55433c',
    metal: '#bc846b',
    mark: '#d6cbb8',
    cell: 11,
  },
  dwarves: {
    name: 'Dwarves',
    alliance: 'Nyresan Union',
    material: 'Stepped brass over black forge plate',
    surface: 'metal',
    ground: '#222421',
    field: '#383b37',
    metal: '#bfac67',
    mark: '#817b70',
    cell: 12,
  },
  shadowkin: {
    name: 'Shadowkin',
    alliance: 'Nyresan Union',
    material: 'White hanging silk with ink and vermilion',
    surface: 'silk',
    ground: '#28292d',
    field: '#d1d0ca',
    metal: '#8c949e',
    mark: '#b53128',
    cell: 13,
  },
  'sylvan-watchers': {
    name: 'Sylvan Watchers',
    alliance: 'Nyresan Union',
    material: 'Living boughs over leaf-scale green',
    surface: 'wood',
    ground: '#192717',
    field: '#536b27',
    metal: '#c5a74d',
    mark: '#886b45',
    cell: 14,
  },
  argonites: {
    name: 'Argonites',
    alliance: 'Nyresan Union',
    material: 'Laurel-crowned bronze on saffron silk',
    surface: 'silk',
    ground: '#382a18',
    field: '#bc8526',
    metal: '#edc674',
    mark: '#f0e7cd',
    cell: 15,
  },
} satisfies Record<string, Livery>

export type LiveryKey = keyof typeof HERALDRY

/** "keep" is the window's own look: no livery. */
export type LiveryChoice = LiveryKey | 'keep'

export const LIVERY_KEYS = Object.keys(HERALDRY) as LiveryKey[]
export const LIVERY_CHOICES: LiveryChoice[] = ['keep', ...LIVERY_KEYS]

export function liveryKeyOrKeep(value: unknown): LiveryChoice {
  return typeof value === 'string' && Object.hasOwn(HERALDRY, value) ? (value as LiveryKey) : 'keep'
}

/** Dresses an element, and any `.cloth` it is, in a livery. */
export function liveryStyle(livery: LiveryChoice | null): CSSProperties | undefined {
  if (livery === null || livery === 'keep') return undefined
  const { ground, field, metal, mark, cell } = HERALDRY[livery]
  const third = (position: number) => `${(position * 100) / 3}%`
  return {
    '--livery-ground': ground,
    '--livery-field': field,
    '--livery-metal': metal,
    '--livery-mark': mark,
    '--fitting-position': `${third(cell % 4)} ${third(Math.floor(cell / 4))}`,
  } as CSSProperties
}
