import type { RunOrderArea } from '../../shared/run-order.ts'
import { IsReadContext, usePolicyGate } from '../feeds/policy-gate.ts'
import type { EditorPanelProps } from '../navigation/panel-props.ts'
import { AccountIdContext, TeamGearContext } from '../pieces/editor/area-editor.tsx'
import { ErrorBoundary } from '../pieces/error-boundary.tsx'
import { lazyUnit } from '../pieces/lazy-unit.tsx'
import { areaEditors } from './area-editors.ts'

const TeamGear = lazyUnit(() => import('./team/team-gear.tsx'), 'TeamGear')

/** The editor of an area, which learns here whose account it is about. */
export function AreaEditorHost({ area, ...panel }: EditorPanelProps & { area: RunOrderArea }) {
  const Editor = areaEditors[area]
  const isRead = usePolicyGate(panel.client).length === 0
  return (
    <AccountIdContext value={panel.client.identity?.accountId ?? null}>
      <TeamGearContext value={TeamGear}>
        <IsReadContext value={isRead}>
          <ErrorBoundary what={`${area} settings`}>
            <Editor {...panel} />
          </ErrorBoundary>
        </IsReadContext>
      </TeamGearContext>
    </AccountIdContext>
  )
}
