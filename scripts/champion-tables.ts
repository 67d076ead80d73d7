import { writeFileSync } from 'node:fs'
import { defaultLocalLowRoot } from '../app/core/observation/champions/champion-names-live.ts'
import { candidateCachePaths, decodeNewest } from '../app/core/observation/champions/static-data-files.ts'
import { run, stop } from './work.mjs'

/**
 * `npm run champion-tables` writes the champion tables that ship with the system, for when the installed game cannot
 * be asked. All they say comes out of the game's English data: of the game that is installed here, or of one of its
 * static-data files from elsewhere, `npm run champion-tables -- <file>`.
 */
const [, , file] = process.argv
const installed = defaultLocalLowRoot()
const decoded = decodeNewest(file ? [{ path: file, gameVersion: 'unknown' }] : candidateCachePaths(installed))
if (!decoded) {
  const source = file ?? `A game below ${installed}`
  stop(new Error(`${source} is missing or holds no English static data of a known form. The tables stay as they are.`))
}

const { names, rarity, auras } = decoded.result
const tables = {
  'app/ui/words/champion-names.json': names,
  'app/ui/words/champion-rarity.json': rarity,
  'app/champion-auras.json': auras,
}
for (const [path, table] of Object.entries(tables)) {
  writeFileSync(path, JSON.stringify(table))
  console.log(`${path}: ${Object.keys(table).length} champions`)
}
await run(`npx biome format --write ${Object.keys(tables).join(' ')}`, [], { shell: true }).catch(stop)
