import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { AccountPolls } from './account-polls.ts'
import { settle, stubPage } from './test-page.ts'

beforeEach(() => {
  mock.timers.reset()
  mock.timers.enable({ apis: ['setTimeout', 'Date'] })
  stubPage()
})

const account = { pid: 1, sessionId: 's', accountId: 7 }

test('Views of one account share a poll and hear only of changes', async () => {
  const replies = [{ queued: 1 }, { queued: 1 }, new Error('no bridge'), new Error('no bridge'), { queued: 1 }]
  let reads = 0
  const polls = new AccountPolls(async () => {
    const reply = replies[reads++]
    if (reply instanceof Error) throw reply
    return reply ?? assert.fail('read too often')
  })
  const heard: unknown[] = []
  const leaveFirst = polls.follow(account, () => heard.push(polls.readingOf(account)))
  const leaveSecond = polls.follow({ ...account }, () => {})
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
  assert.deepEqual(polls.readingOf(account), { status: null, error: null })
})

test('A pushed status outweighs the read that was under way', async () => {
  const answers: ((reply: string) => void)[] = []
  const polls = new AccountPolls<string>(() => new Promise(answer => answers.push(answer)))
  polls.follow(account, () => {})
  polls.push(account, 'paused')
  answers[0]?.('active')
  await settle()
  assert.equal(polls.readingOf(account).status, 'paused')
})
