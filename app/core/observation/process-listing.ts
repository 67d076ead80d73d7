import { runCommand } from '../engine/command.ts'

type ProcessListing = { ok: true; pids: number[] } | { ok: false; message: string }

const LISTING_TIMEOUT_MS = 30_000
const FILTER = ['/FI', 'IMAGENAME eq Raid.exe', '/FO', 'CSV', '/NH']

/** The pids of the running game processes. */
export async function listRaidPids(timeoutMs = LISTING_TIMEOUT_MS): Promise<ProcessListing> {
  const result = await runCommand('tasklist', FILTER, { timeoutMs })
  return result.ok ? { ok: true, pids: parseListing(result.stdout) } : { ok: false, message: result.message }
}

/** Lines that name no game process are the listing's own remarks. */
export function parseListing(listing: string): number[] {
  return listing.split(/\r?\n/).flatMap(line => {
    const pid = /^"raid\.exe","(\d+)"/i.exec(line)?.[1]
    return pid ? [Number(pid)] : []
  })
}
