import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import type { ClientTabs } from './client-tabs.ts'
import type { ClientTermination } from './client-termination.ts'
import { ObservationStore } from './observation.ts'
import { observationRequests } from './requests.ts'

const folder = mkdtempSync(join(tmpdir(), 'corvane-requests-'))
after(() => rmSync(folder, { recursive: true }))

const recordings = join(folder, 'artifacts', 'observations')
const fileBrowser = { answer: '' }
let recordsFailure: unknown = null
const requests = observationRequests({
  mode: 'live',
  store: new ObservationStore(recordings),
  tabs: { get: (pid: number) => (pid === 42 ? { port: 5000 } : undefined) } as unknown as ClientTabs,
  scan: { scanError: null },
  recordsFailure: () => recordsFailure,
  tick: { keepStepWithWindow() {} },
  termination: {} as ClientTermination,
  championCatalog: async () => null,
  openFolder: async opened => (existsSync(opened) ? fileBrowser.answer : 'There is no such folder.'),
})

const badPid = 'pid must be an integer in 1..2147483647'
const refusals: [request: string, ask: () => unknown, message: string][] = [
  ['a recording state that is no boolean', () => requests.setRecording(1 as never), 'Recording state must be boolean.'],
  ['pid 0', () => requests.getClientState(0), badPid],
  ['a pid beyond 32 bits', () => requests.getClientState(2 ** 31), badPid],
  ['half a pid', () => requests.addMarker(1.5, 'Here.'), badPid],
]
for (const [request, ask, message] of refusals) test(`${request} is refused`, () => assert.throws(ask, { message }))

test('a client without an observer or a first read says so', () => {
  const codeOf = (pid: unknown) => {
    const result = requests.getClientState(pid as number)
    return result.ok || result.code
  }
  assert.deepEqual([codeOf(7), codeOf('42')], ['ENGINE_CONNECT_REFUSED', 'OBSERVATION_WARMING'])
})

test('the recordings open in a folder that is made when needed; the file browser says why it cannot', async () => {
  await requests.revealRecordings()
  fileBrowser.answer = 'No file browser.'
  await assert.rejects(requests.revealRecordings(), { message: 'No file browser.' })
})

test('the window hears of records that cannot be written, and of their end', () => {
  const { version } = requests.getObservationSnapshot(null)
  recordsFailure = new Error('ENOSPC: no space left on device, write')
  const told = requests.getObservationSnapshot(version)
  assert.equal(
    told.changed && told.workspace.scanError,
    'What Corvane does cannot be written down (ENOSPC: no space left on device, write). A command is sent only once it is written down.',
  )
  recordsFailure = null
  const after = requests.getObservationSnapshot(told.version)
  assert.equal(after.changed && after.workspace.scanError, null)
})
