import { useState } from 'react'
import { useDailyPolicy } from '../../feeds/daily-policy-state.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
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
