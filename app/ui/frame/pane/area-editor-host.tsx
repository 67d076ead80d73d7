import { AccountIdContext, TeamGearContext } from '../../pieces/editor/area-editor.tsx'
import { ErrorBoundary } from '../../pieces/error-boundary.tsx'
import { NotThereYet } from '../not-there-yet.tsx'
import { AreaEditorSwitch, type AreaEditorSwitchProps } from './area-editor-switch.tsx'

/** The editor of an area, which learns here whose account it is about. */
export function AreaEditorHost(props: AreaEditorSwitchProps) {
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
