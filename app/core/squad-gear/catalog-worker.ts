import { parentPort, workerData } from 'node:worker_threads'
import { messageOf } from '../../shared/message-of.ts'
import { CatalogChanges } from './catalog-changes.ts'
import { CatalogFile } from './catalog-file.ts'
import type { Change, Reply } from './catalog-thread.ts'
import { pack } from './packed-entries.ts'

const { root, locations } = workerData
const file = new CatalogFile(root)
const changes = new CatalogChanges(file, locations)

parentPort?.on('message', (change: Change) => {
  const reply = replyTo(change)
  const texts = reply.ok ? reply.update.packed.flatMap(({ squads }) => squads) : []
  parentPort?.postMessage(
    reply,
    texts.map(({ buffer }) => buffer),
  )
})

function replyTo({ method, args, known }: Change): Reply {
  try {
    const before = file.read()
    const isKnown = file.kept?.fingerprint === known
    const value = (changes[method] as (...args: unknown[]) => unknown)(...args)
    const after = file.read()
    const news = Object.keys(after).filter(accountId => !isKnown || after[accountId] !== before[accountId])
    const fingerprint = file.kept?.fingerprint ?? null
    return { ok: true, value, update: { fingerprint, isWhole: !isKnown, packed: pack(after, news) } }
  } catch (error) {
    return { ok: false, message: messageOf(error) }
  }
}
