import type { RunOrderArea } from '../../../shared/run-order.ts'
import { AccountIdContext } from '../../pieces/editor/area-editor.tsx'
import { ErrorBoundary } from '../../pieces/error-boundary.tsx'
import type { AreaPanelProps, EditorTabProps } from '../area-panel-props.ts'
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
      <ErrorBoundary what={`${props.area} settings`}>
        <AreaEditorSwitch {...props} />
      </ErrorBoundary>
    </AccountIdContext>
  )
}
