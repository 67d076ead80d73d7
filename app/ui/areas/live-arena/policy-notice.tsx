/*
 * Explains the state of a policy in one message, or draws nothing when it is loaded without an
 * error. The order of the tests decides which message wins.
 */
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import type { AccountPolicyState } from '../../feeds/account-policy.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { Button } from '../../pieces/button.tsx'
import { AlertBanner, Loading } from '../../pieces/message.tsx'
import { UnreadFile } from '../unread-policy.tsx'

interface PolicyNoticeProps {
  client: Client
  policy: AccountPolicyState<LiveArenaPolicy>
  loading?: string
}

/** Why there is nothing to set, or why the last change was refused. */
export function PolicyNotice({ client, policy, loading = 'Loading policy…' }: PolicyNoticeProps) {
  const { value, error, reload, file } = policy
  // The error goes first because a refused change can leave the old value in place. The note on
  // the unread file appears only when there is no value at all.
  if (error !== null)
    return (
      <AlertBanner tone="error" action={<Button onClick={reload}>Reload policy</Button>}>
        {!value && <UnreadFile file={file} error={error} />}
        {error}
      </AlertBanner>
    )
  if (value) return null
  // A known account means the policy is on its way; without an identity there is no account to
  // load one for.
  if (client.identity) return <Loading>{loading}</Loading>
  return (
    <p className="unavailable" role="status">
      Waiting for an account snapshot.
    </p>
  )
}
