import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { SharedPolls } from './shared-polls.ts'
import { settle, stubPage } from './test-page.ts'

beforeEach(() => {
  mock.timers.reset()
  mock.timers.enable({ apis: ['setTimeout'] })
  stubPage()
})

test('Views of one key share a poll and hear only of changes', async () => {
  const polls = new SharedPolls<{ queued: number }>()
  const replies = [{ queued: 1 }, { queued: 1 }, new Error('no bridge'), new Error('no bridge'), { queued: 1 }]
  let reads = 0
  const read = async () => {
    const reply = replies[reads++]
    if (reply instanceof Error) throw reply
    return reply ?? assert.fail('read too often')
  }
  const heard: unknown[] = []
  const leaveFirst = polls.follow('a', read, () => heard.push(polls.readingOf('a')))
  const leaveSecond = polls.follow('a', read, () => {})
  for (let second = 0; second < replies.length; second++) {
    await settle()
    mock.timers.tick(1000)
  }
  assert.deepEqual(heard, [
    { status: { queued: 1 }, error: null },
    { status: { queued: 1 }, error: 'no bridge' },
    { status: { queued: 1 }, error: null },
  ])
  leaveFirst()
  leaveSecond()
  assert.deepEqual(polls.readingOf('a'), { status: null, error: null })
})

test('A pushed status outweighs the read that was under way', async () => {
  const polls = new SharedPolls<string>()
  const answers: ((reply: string) => void)[] = []
  polls.follow(
    'a',
    () => new Promise(answer => answers.push(answer)),
    () => {},
  )
  polls.push('a', 'paused')
  answers[0]?.('active')
  await settle()
  assert.equal(polls.readingOf('a').status, 'paused')
})
