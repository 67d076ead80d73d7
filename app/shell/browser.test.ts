import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { startBrowser } from './browser.ts'
import { testWindowOptions } from './test-window.ts'

test('a browser that does not start says why', async t => {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-browser-'))
  t.after(() => rmSync(folder, { recursive: true }))
  const program = join(folder, 'browser')
  writeFileSync(program, '#!/bin/sh\necho "noise\n[7:7:ERROR:x11.cc] Missing display\nExiting." >&2; exit 1', {
    mode: 0o755,
  })
  process.env.CORVA_BROWSER = program
  await assert.rejects(startBrowser(testWindowOptions(folder, {}), folder), {
    message: `${program} did not start (1).\nMissing display\nExiting.`,
  })
})
