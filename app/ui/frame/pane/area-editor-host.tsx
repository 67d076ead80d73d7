import type { RunOrderArea } from '../../../shared/run-order.ts'
import { AccountIdContext, TeamGearContext } from '../../pieces/editor/area-editor.tsx'
import { ErrorBoundary } from '../../pieces/error-boundary.tsx'
import type { AreaPanelProps, EditorTabProps } from '../area-panel-props.ts'
import { NotThereYet } from '../not-there-yet.tsx'
import type { Go } from '../place.ts'
import { AreaEditorSwitch } from './area-editor-switch.tsx'

export interface AreaEditorProps extends AreaPanelProps, EditorTabProps {
  area: RunOrderArea
  go: Go
}

/** The editor of an area, which learns here whose account it is about. */
export function LazyAreaEditor(props: AreaEditorProps) {
  return (
    <AccountIdContext value={props.client.identity?.accountId ?? null}>
      <TeamGearContext value={TeamGearToCome}>
        <ErrorBoundary what={`${props.area} settings`}>
          <AreaEditorSwitch {...props} />
        </ErrorBoundary>
      </TeamGearContext>
    </AccountIdContext>
  )
}

function TeamGearToCome() {
  return <NotThereYet what="The choice of team and gear" />
}
