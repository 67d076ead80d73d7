import { okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import type { Client } from '../feeds/workspace-mirror.ts'

/** The game runs a build that the engine does not know: what is refused for it, and in which words. */
export interface BuildDigestReport {
  digest: string
  productVersion: string | null
  codes: string[]
  affected: string[]
  details: string[]
}

type Finding = [code: string, surface: string, message: string | null]

const UNSUPPORTED = 'LAYOUT_BUILD_UNSUPPORTED'

export function buildDigestReport(snapshot: SnapshotEnvelope | null): BuildDigestReport | null {
  const digest = snapshot?.state.GameAssemblySha256?.trim()
  const findings = snapshot && digest ? [...refusedReads(snapshot), ...refusedActions(snapshot)] : []
  if (!digest || findings.length === 0) return null
  return {
    digest,
    productVersion: snapshot?.state.ProductVersion?.trim() || null,
    codes: distinct(findings.map(([code]) => code)),
    affected: distinct(findings.map(([, surface]) => surface)),
    details: distinct(findings.flatMap(([, , message]) => (message?.trim() ? message : []))),
  }
}

function refusedReads({ state }: SnapshotEnvelope): Finding[] {
  const { Capabilities, Arena, Account } = state
  const capabilities = Capabilities.filter(({ Code }) => Code === UNSUPPORTED)
  const errors: [surface: string, code: string, error: string | null | undefined][] = [
    ['views', UNSUPPORTED, state.ViewsError],
    ['quests', UNSUPPORTED, state.QuestsError],
    ['arena.classic', UNSUPPORTED, Arena?.ClassicError],
    ['arena.tag', UNSUPPORTED, Arena?.TagError],
    ['arena.squads', UNSUPPORTED, Arena?.SquadsError],
    ['arena.draft', UNSUPPORTED, Arena?.DraftError],
    ['arena.finish', UNSUPPORTED, Arena?.FinishError],
    ['Faction Wars', 'FACTION_WARS_BUILD_UNSUPPORTED', Account?.FactionWars.Error],
    ['Demon Lord', 'DEMON_LORD_BUILD_UNSUPPORTED', Account?.DemonLord.Error],
    ['Doom Tower', 'DOOM_TOWER_BUILD_UNSUPPORTED', Account?.DoomTower.Error],
  ]
  return [
    ...capabilities.map(({ Id, Message }): Finding => [UNSUPPORTED, Id, Message]),
    ...errors.flatMap(([surface, code, error]): Finding[] => (error?.startsWith(code) ? [[code, surface, error]] : [])),
  ]
}

function refusedActions({ action_gate: gate }: SnapshotEnvelope): Finding[] {
  if (gate.status !== 'reported') return []
  return gate.capabilities.flatMap(({ capability, enabled, cause }): Finding[] => {
    if (enabled || !cause) return []
    const isAboutBuild = cause.code === 'ACTION_BUILD_UNADMITTED' || /does not match.*digest/is.test(cause.message)
    return isAboutBuild ? [[cause.code, capability, cause.message]] : []
  })
}

function distinct(texts: string[]): string[] {
  return [...new Set(texts)]
}

export interface BuildWarning {
  report: BuildDigestReport
  /** Whose build it is; of several clients, the first */
  label: string
  pid: number
}

/** The one warning that stands over the window. The inspector shows that of the chosen client in full. */
export function buildWarning(clients: Client[], chosen: Client | null, inspected: boolean): BuildWarning | null {
  const reported = clients.flatMap(client => {
    const report = buildDigestReport(okSnapshot(client.result))
    return report ? { client, report } : []
  })
  const own = reported.find(({ client }) => client === chosen)
  const shown =
    inspected && own ? reported.find(({ report }) => report.digest !== own.report.digest) : (own ?? reported[0])
  if (!shown) return null
  const alike = reported.filter(({ report }) => report.digest === shown.report.digest).length
  return { report: shown.report, label: alike > 1 ? `${alike} clients` : shown.client.name, pid: shown.client.pid }
}
