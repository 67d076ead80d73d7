import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { useTickingNow } from '../feeds/window-clock.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { FactList } from '../pieces/entry.tsx'
import { sampleAgeMs } from '../words/client-status.ts'
import { formatAge, formatClock, formatCount } from '../words/figures.ts'
import { Family } from './family.tsx'

/** How the last read went, and of which process */
export function SnapshotHealth({ client, snapshot }: { client: Client; snapshot: SnapshotEnvelope }) {
  const age = sampleAgeMs(client, useTickingNow())
  const { state, captured_utc } = snapshot
  const { Account: account, GameAssemblySha256: digest } = state
  const ago = age === null ? '' : `${formatAge(age)} ago`
  const tokens = [
    `classic ${formatCount(account?.ClassicTokens ?? null)}`,
    `tag ${formatCount(account?.TagTokens ?? null)}`,
    `live ${formatCount(account?.LiveTokens ?? null)}`,
  ]
  const balances = account?.ResourceBalances.filter(({ Amount }) => Amount !== null).length ?? 0
  const view = [
    state.WindowVisible ? 'visible' : 'not visible',
    state.Minimized ? 'minimized' : 'restored',
    state.Foreground ? 'foreground' : 'background',
  ]
  return (
    <Family title="Snapshot health" state="idle" status={ago || 'unknown age'}>
      <FactList
        items={[
          {
            label: 'Status',
            value: (
              <>
                {state.Status}
                {state.Detail && <p>{state.Detail}</p>}
              </>
            ),
          },
          {
            label: 'Sampled',
            value: client.sampledAt ? [`${formatClock(client.sampledAt)} local`, ago].filter(Boolean).join(' · ') : '—',
          },
          { label: 'Captured (UTC)', value: captured_utc, mono: true },
          { label: 'Window', value: view.join(', ') },
          { label: 'Build', value: state.ProductVersion ?? '—' },
          { label: 'Started (UTC)', value: state.StartedUtc ?? '—', mono: true },
          { label: 'Image', value: state.ImagePath ?? '—', mono: true },
          {
            label: 'Memory access',
            value: `${state.ReadMemoryAllowed ? 'ReadProcessMemory allowed' : 'no read privilege'} · limited-query allowance ${state.QueryLimitedAllowed}`,
          },
          { label: 'Typed roots', value: `${state.ValidRoots} valid of ${state.AnchorCandidates} candidates` },
          {
            label: 'GameAssembly.dll',
            value: digest ? `sha256 ${digest.slice(0, 16)}…` : 'not loaded yet',
            mono: true,
          },
          { label: 'Tokens', value: tokens.join(' · ') },
          { label: 'Resource inventory', value: `${balances} observed balances; keys are shown in Run order` },
          { label: 'Modules', value: `${state.Modules.length} captured` },
        ]}
      />
    </Family>
  )
}
