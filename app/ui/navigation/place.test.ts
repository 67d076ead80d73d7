import assert from 'node:assert/strict'
import { test } from 'node:test'
import { stubPage } from '../feeds/test-page.ts'
import { type Move, moved, START } from './place.ts'

const opener = {} as HTMLElement
const demonLord: Move = { to: 'area', area: 'Demon Lord', opener }
const forge: Move = { to: 'area', area: 'Forge', opener }
const settings: Move = { to: 'workspace-settings', opener }
const left: Move = { to: 'next-client', pid: 2 }
const team: Move = { to: 'tab', tab: 'team' }

const walks: { name: string; moves: Move[]; view?: string; editor?: string; tab?: string }[] = [
  { name: 'an open editor that is asked for again stays on its tab', moves: [demonLord, team, demonLord], tab: 'team' },
  { name: 'another area starts on its first tab', moves: [demonLord, team, forge] },
  { name: 'an area that was closed starts on its first tab', moves: [demonLord, team, { to: 'close' }, demonLord] },
  { name: 'a tab that is asked for opens', moves: [{ ...demonLord, tab: 'history' }], tab: 'history' },
  { name: 'another view closes the editor', moves: [demonLord, { to: 'view', view: 'resources' }], view: 'resources' },
  {
    name: 'account settings stand beside the Run order',
    moves: [{ to: 'view', view: 'resources' }, demonLord, { to: 'account-settings', pid: 1, opener }],
    editor: 'account-settings',
  },
  { name: 'an editor stays when the operator turns to another account', moves: [demonLord, { to: 'client', pid: 2 }] },
  {
    name: 'the settings of the window stay when a client leaves',
    moves: [settings, left],
    editor: 'workspace-settings',
  },
  { name: 'developer views are not for everybody', moves: [demonLord, { to: 'view', view: 'events' }] },
]

for (const { name, moves, view = 'run', editor, tab } of walks)
  test(`In the window ${name}`, () => {
    stubPage()
    const place = moves.reduce(moved, { ...START, pid: 1 })
    const expected = editor ?? (view === 'run' ? 'area' : undefined)
    assert.deepEqual([place.view, place.editor?.kind, place.editor?.tab], [view, expected, tab])
  })
