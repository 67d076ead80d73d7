import { startTransition, useEffect, useState } from 'react'
import type { AccountIdentity, ObservationWorkspace, ObservedClientView } from '../../shared/observation.ts'
import { clientDisplayName, okSnapshot } from '../words/client-status.ts'
import { keepEqual } from './keep-equal.ts'
import { Poll } from './poll.ts'

/**
 * A client as the window knows it. Its account and its name stay when a read fails: only another account, or another
 * session, takes their place.
 */
export interface Client extends ObservedClientView {
  /** Null until the session has shown an account. */
  identity: AccountIdentity | null
  name: string
}

export interface Workspace extends ObservationWorkspace {
  clients: Client[]
}

export interface WorkspaceMirror {
  /** Null before the first reply. The last good one stays while the core cannot be read. */
  workspace: Workspace | null
  bridgeError: string | null
}

/** What the core observes. The root view holds the only one. */
export function useWorkspaceMirror(): WorkspaceMirror {
  const [workspace, setWorkspace] = useState<Workspace | null>(null)
  const [bridgeError, setBridgeError] = useState<string | null>(null)
  useEffect(() => {
    let version: number | null = null
    let current: Workspace | null = null
    const poll = new Poll({
      read: () => window.api.getObservationSnapshot(version),
      adopt(reply) {
        version = reply.version
        setBridgeError(null)
        if (!reply.changed) return
        current = renewWorkspace(current, reply.workspace)
        // Twenty clients may have changed: drawing them must not hold up a keystroke.
        startTransition(() => setWorkspace(current))
      },
      fail: setBridgeError,
    })
    return () => poll.stop()
  }, [])
  return { workspace, bridgeError }
}

/** A client stays the same object until something about it changes. */
export function renewWorkspace(old: Workspace | null, reply: ObservationWorkspace): Workspace {
  const known = new Map(old?.clients.map(client => [client.pid, client]))
  const clients = reply.clients.map(client => {
    const before = known.get(client.pid)
    return keepEqual(before, withAccount(client, before))
  })
  return { ...reply, recording: keepEqual(old?.recording, reply.recording), clients }
}

function withAccount(client: ObservedClientView, known: Client | undefined): Client {
  const account = okSnapshot(client.result)?.state.Account
  if (account) {
    const { pid, sessionId } = client
    return { ...client, identity: { pid, sessionId, accountId: account.AccountId }, name: clientDisplayName(client) }
  }
  const { identity, name } = known?.sessionId === client.sessionId ? known : { identity: null, name: null }
  return { ...client, identity, name: name ?? clientDisplayName(client) }
}
