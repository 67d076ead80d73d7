import assert from 'node:assert/strict'
import { globSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { test } from 'node:test'

/** A folder may import from those in the rows before its own, and from its own. */
const floors = [
  ['files', 'engine'],
  ['observation'],
  ['settings'],
  ['squad-gear', 'pictures', 'status', 'live-arena'],
  ['runs'],
  ['reconciliation'],
  ['rewards'],
  ['actions'],
  ['daily-routine'],
  ['host'],
]

const core = import.meta.dirname
const isProductCode = (file: string) => !/\.(test|bench)\.ts$|(^|\/)test-|main\.ts$/.test(file)

test('no folder of the core imports from a later one', () => {
  const upwards = globSync('*/**/*.ts', { cwd: core }).filter(isProductCode).flatMap(importsUpwards)
  assert.deepEqual(upwards, [])
})

test('no files of the core import each other in a circle, not even types', () => {
  let files = globSync('**/*.ts', { cwd: core }).map(file => ({ file, imports: importsOf(file) }))
  // Whatever imports none of the others, or is imported by none, is in no circle.
  for (let left = 0; left !== files.length; ) {
    left = files.length
    files = files.filter(({ imports }) => files.some(({ file }) => imports.includes(file)))
    files = files.filter(({ file }) => files.some(({ imports }) => imports.includes(file)))
  }
  assert.deepEqual(
    files.map(({ file }) => file),
    [],
  )
})

function importsUpwards(file: string): string[] {
  return importsOf(file)
    .filter(imported => !mayImport(folderOf(file), folderOf(imported)))
    .map(imported => `${file} imports ${imported}`)
}

/** Of the core's own files. */
function importsOf(file: string): string[] {
  const imports = readFileSync(join(core, file), 'utf8').matchAll(/(?:from|import\() ?'(\.[^']+)'/g)
  return [...imports]
    .map(([, path]) => relative(core, join(core, dirname(file), path as string)))
    .filter(imported => !imported.startsWith('..'))
}

function mayImport(importer: string, imported: string): boolean {
  return importer === imported || floorOf(imported) < floorOf(importer)
}

function folderOf(file: string): string {
  return file.split(/[\\/]/)[0] as string
}

function floorOf(folder: string): number {
  const floor = floors.findIndex(folders => folders.includes(folder))
  assert.notEqual(floor, -1, `the folder ${folder} has no place in the order of imports`)
  return floor
}
