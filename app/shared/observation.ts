import type { DailyKeyUsageDay, DailyWinsTotal } from './daily-counts.ts'
import type { SnapshotEnvelope } from './snapshot/snapshot.ts'

/** Names one game account on one running client; every per-account request carries it. */
export interface AccountIdentity {
  pid: number
  sessionId: string
  accountId: number
}

export interface CodedMessage {
  code: string
  message: string
}

/** The outcome of one engine read: a failure travels as data. */
export type LegResult = { ok: true; snapshot: SnapshotEnvelope } | ({ ok: false } & CodedMessage)

export type TabPhase = 'spawning' | 'attached' | 'detached' | 'error'

export interface ClientEvent {
  at: string
  kind: 'lifecycle' | 'change' | 'error' | 'marker' | 'gear-sync'
  message: string
  accountId?: number
}

/** One game client as the window sees it. */
export interface ObservedClientView {
  pid: number
  phase: TabPhase
  error: CodedMessage | null
  /** Names one observation session; renewed when the game process behind the pid changes. */
  sessionId: string
  port: number | null
  result: LegResult | null
  sampledAt: string | null
  inFlight: boolean
  /** Newest first, at most 200. */
  events: ClientEvent[]
  dailyKeyUsage: DailyKeyUsageDay | null
  dailyLiveArenaWins: DailyWinsTotal | null
}

export interface RecordingState {
  active: boolean
  directory: string
  error: string | null
}

export type ObservationMode = 'live' | 'demo'

export interface ObservationWorkspace {
  mode: ObservationMode
  /** What keeps all accounts from being found, or from being played. */
  scanError: string | null
  recording: RecordingState
  clients: ObservedClientView[]
}

export type WorkspaceSnapshot =
  { version: number; changed: false } | { version: number; changed: true; workspace: ObservationWorkspace }

export interface TabList {
  scanError: string | null
  tabs: { pid: number; phase: TabPhase; error: CodedMessage | null }[]
}
