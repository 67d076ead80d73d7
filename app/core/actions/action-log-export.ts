import { basename, join } from 'node:path'
import type { ActionRun } from '../../shared/action-runs.ts'
import { messageOf } from '../../shared/message-of.ts'
import type { CodedMessage, ObservationMode } from '../../shared/observation.ts'
import { accountOf, okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SaveFileDialog } from '../../shell/platform.ts'
import { writeDurablyAsync } from '../files/durable-file.ts'
import type { ObservedClient } from '../observation/observation.ts'

const RUN_LIMIT = 200

interface ActionLogRequest {
  /** Undefined when there is none with the requested pid. */
  client: ObservedClient | undefined
  /** What the window last saw of it. */
  sessionId: string
  accountId: number | null
  runs: readonly Readonly<ActionRun>[]
  version: string
  mode: ObservationMode
  downloads: string
  /** Null when the operator cancels. */
  chooseSavePath: (dialog: SaveFileDialog) => Promise<string | null>
}

/** Saves a log for troubleshooting where the operator chooses; answers with its name, or null when that was cancelled. */
export async function exportActionLog(request: ActionLogRequest): Promise<string | null> {
  const { client, sessionId, accountId, downloads, chooseSavePath } = request
  // A log is wanted most when nothing can be read: then the account that the window last saw stands.
  const account = client && accountOf(client.result)
  if (!client || client.sessionId !== sessionId || (account && account.AccountId !== accountId))
    throw new Error('The selected client changed. Open its Actions log and try again.')
  const now = new Date().toISOString()
  // Before anybody chooses anything: the log shows what was there when it was asked for.
  const text = `${[...heading(client, request, now), ...eventLines(client), ...runLines(request)].join('\n')}\n`
  const path = await chooseSavePath({
    title: 'Export logs',
    defaultPath: join(downloads, `Corvane-logs-${now.replaceAll(/[:.]/g, '-')}.log`),
    filter: { name: 'Log files', extensions: ['log'] },
  })
  if (path === null) return null
  try {
    await writeDurablyAsync(path, text)
  } catch (error) {
    const cause = (error as NodeJS.ErrnoException).code ?? messageOf(error)
    throw new Error(`Could not save the log (${cause}). Try another location.`, { cause: error })
  }
  return basename(path)
}

function heading(client: ObservedClient, { accountId, version, mode }: ActionLogRequest, now: string): string[] {
  const { pid, sessionId, phase, result, sampledAt, error } = client
  const snapshot = okSnapshot(result)
  const { ProductVersion, GameAssemblySha256, Detail, Status } = snapshot?.state ?? {}
  return [
    'Corvane troubleshooting log',
    `Exported (UTC): ${now}`,
    `Corvane: ${version} (${mode})`,
    `Account ID: ${accountId ?? 'unknown'}`,
    `Client: PID ${pid}, session ${sessionId}, phase ${phase}`,
    `Raid build: ${ProductVersion ?? 'unknown'}`,
    `Raid GameAssembly SHA-256: ${GameAssemblySha256 ?? 'unknown'}`,
    `Snapshot reader: ${snapshot?.reader_version ?? 'unknown'}`,
    `Last observation (UTC): ${sampledAt ?? 'none'}`,
    ...(error ? [`Client error: ${codeAndMessage(error)}`] : []),
    ...(result && !result.ok ? [`Observation error: ${codeAndMessage(result)}`] : []),
    ...(Detail ? [`Observation detail: ${Status}: ${Detail}`] : []),
  ]
}

function codeAndMessage({ code, message }: CodedMessage): string {
  return `${code}: ${message}`
}

function eventLines({ events }: ObservedClient): string[] {
  const lines = events.map(({ at, kind, message }) => `${at} [${kind}] ${message}`)
  return ['', `Client events (${events.length}, newest first)`, ...lines]
}

function runLines({ client, accountId, runs }: ActionLogRequest): string[] {
  const isWanted = (run: Readonly<ActionRun>) =>
    accountId === null ? run.pid === client?.pid && run.sessionId === client.sessionId : run.accountId === accountId
  const matching = runs.filter(isWanted).sort((a, b) => startOf(b) - startOf(a))
  const listed = matching.slice(0, RUN_LIMIT)
  return [
    '',
    `Action runs (${listed.length} of ${matching.length} recorded, newest first)`,
    ...(accountId === null ? ['Account identity unavailable. Action runs are limited to this client session.'] : []),
    ...listed.flatMap(linesOf),
  ]
}

/** A start that cannot be read stands behind all others. */
function startOf({ startedAt }: Readonly<ActionRun>): number {
  return Date.parse(startedAt) || 0
}

function linesOf(run: Readonly<ActionRun>): string[] {
  const { id, pid, sessionId, action, status, startedAt, finishedAt, exitCode, targetKey, outcome, output } = run
  return [
    '',
    `${startedAt} ${action} [${status}]`,
    `Run ${id}, PID ${pid}, session ${sessionId}`,
    `Finished: ${finishedAt ?? 'none'} | Exit code: ${exitCode ?? 'none'}`,
    ...(targetKey ? [`Target: ${targetKey}`] : []),
    ...(outcome ? [`Outcome: ${JSON.stringify(outcome)}`] : []),
    output || '(No output recorded.)',
  ]
}
