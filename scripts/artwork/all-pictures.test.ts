import assert from 'node:assert/strict'
import { readdirSync } from 'node:fs'
import { test } from 'node:test'
import { HERO_MARKER_CODES } from '../../app/shared/champions.ts'
import { LIVERY_KEYS } from '../../app/ui/look/heraldry.ts'
import { BANNER_ARTWORK } from '../../app/ui/pieces/banner/banner-art.ts'
import { RESOURCE_ICONS } from '../../app/ui/words/resource-names.ts'
import { pictureFolder, pictures } from './all-pictures.ts'

test('every picture that the window shows is there', () => {
  const shown = [
    'corvane.ico',
    ...Object.values(RESOURCE_ICONS).map(icon => `resources/${icon}`),
    ...HERO_MARKER_CODES.map(marker => `hero-markers/${marker}.png`),
    ...LIVERY_KEYS.map(livery => `heraldry/${livery}.webp`),
    ...BANNER_ARTWORK.map(({ src }) => src.replace('./', '')),
    ...['aster', 'rowan', 'ember'].map(account => `profile-fixtures/${account}-avatar.svg`),
  ]
  const present = readdirSync(pictureFolder, { recursive: true, encoding: 'utf8' }).map(file =>
    file.replaceAll('\\', '/'),
  )
  const absent = (files: string[]) => [...new Set(shown)].filter(file => !files.includes(file))
  assert.deepEqual(absent(present), [], 'missing on disk: npm run art draws them')
  assert.deepEqual(absent(pictures.map(({ file }) => file)), [], 'not drawn by any table')
})

test('no two pictures look alike', () => {
  const first = new Map<string, string>()
  const doubles = pictures.flatMap(({ file, width, svg }) => {
    const drawing = svg(width)
    const twin = first.get(drawing)
    first.set(drawing, file)
    return twin ? [`${twin} = ${file}`] : []
  })
  assert.deepEqual(doubles, [])
})
