import { useState } from 'react'
import { type DailyPolicyState, useDailyPolicy } from '../../feeds/daily-policy-state.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { Button } from '../../pieces/button.tsx'
import { EditorFoot } from '../../pieces/editor/area-editor.tsx'
import { AlertBanner } from '../../pieces/message.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { AdvancedQuests } from './advanced-quests.tsx'
import { DailyWork } from './daily-work.tsx'

export function DailyQuestsEditor(props: EditorPanelProps) {
  const { client, journal, onTabChange } = props
  const policy = useDailyPolicy(client)
  const [chosenTab, setChosenTab] = useState('settings')
  const activeTabId = props.activeTabId ?? chosenTab

  function chooseTab(tab: string) {
    setChosenTab(tab)
    onTabChange?.(tab)
  }

  return (
    <FramedEditor
      {...props}
      area="Daily quests"
      activeTabId={activeTabId}
      onTabChange={chooseTab}
      status={<PolicyTrouble policy={policy} />}
      tabs={[
        { id: 'settings', label: 'Normal', content: <DailyWork journal={journal} /> },
        {
          id: 'advanced',
          label: 'Advanced',
          content: <AdvancedQuests client={client} policy={policy} isShown={activeTabId === 'advanced'} />,
        },
      ]}
    />
  )
}

/** Why nothing can be set, or why the last change was refused, below whichever tab is shown */
function PolicyTrouble({ policy }: { policy: DailyPolicyState }) {
  const { settings, busy, error, gateReasons, reload, file } = policy
  if (error === null) return null
  return (
    <EditorFoot>
      <AlertBanner
        tone="error"
        action={
          <Button busy={busy} disabled={gateReasons.length > 0} onClick={reload}>
            Reload settings
          </Button>
        }
      >
        Daily quests settings: {error}
        {!settings && /^DAILY_POLICY_DB_(?!UNAVAILABLE)/.test(error) && (
          <p>
            The file is <code className="mono">{file}</code> in Corvane’s data folder. It holds these settings for all
            accounts. Once it is mended, start Corvane again.
          </p>
        )}
      </AlertBanner>
    </EditorFoot>
  )
}
