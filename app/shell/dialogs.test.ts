import assert from 'node:assert/strict'
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { Dialogs } from './dialogs.ts'
import { askForFile, openFolder } from './system-dialogs.ts'

const folder = mkdtempSync(join(tmpdir(), 'corvane-dialogs-'))
const path = process.env.PATH
after(() => {
  process.env.PATH = path
  rmSync(folder, { recursive: true })
})

const filter = { name: 'Log', extensions: ['json'] }
const question = { title: 'Save; $(it)', filter, save: true, start: '/home/a b/log.json' }

/** Stands in for the system's dialog program. */
function playDialogProgram(script: string): void {
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\n${script}\n`)
  chmodSync(join(folder, 'zenity'), 0o755)
  process.env.PATH = `${folder}:${path}`
}

test('the system’s dialog gets its values as they are and answers a path', async () => {
  playDialogProgram(`for value; do printf '%s|' "$value"; done`)
  assert.equal(
    await askForFile(question),
    '--file-selection|--title=Save; $(it)|--file-filter=Log | *.json *.JSON|--save|--confirm-overwrite|' +
      '--filename=/home/a b/log.json|',
  )
})

test('a cancelled dialog answers null, and so does one whose window was closed', async () => {
  playDialogProgram('echo "a warning of no interest" >&2; exit 1')
  assert.equal(await askForFile(question), null)
  playDialogProgram('exec sleep 10')
  const closing = new AbortController()
  const answer = askForFile(question, closing.signal)
  setTimeout(() => closing.abort(), 20)
  assert.equal(await answer, null)
})

test('a dialog that cannot be shown says why', async () => {
  playDialogProgram('echo "cannot open display: " >&2; exit 1')
  await assert.rejects(askForFile(question), { message: 'cannot open display:' })
  process.env.PATH = '/nowhere'
  await assert.rejects(askForFile(question), { message: 'File dialogs need zenity: install it.' })
  assert.match(await openFolder(join(folder, 'none')), /ENOENT/)
})

test('a test’s answers are taken in their order, and never in an installed build', async () => {
  const answers = join(folder, 'answers')
  writeFileSync(answers, '"/chosen.json"\nnull\n')
  process.env.CORVA_DIALOG_ANSWERS = answers
  const dialogs = new Dialogs(false)
  assert.equal(await dialogs.openFile({ title: 'Choose', filter }, null), '/chosen.json')
  assert.equal(await dialogs.saveFile({ defaultPath: 'log.json', filter }, null), null)
  await assert.rejects(dialogs.openFile({ title: 'Choose', filter }, null), /No answer is queued for: Choose/)
  playDialogProgram('echo /asked.json')
  assert.equal(await new Dialogs(true).openFile({ title: 'Choose', filter }, null), '/asked.json')
})
