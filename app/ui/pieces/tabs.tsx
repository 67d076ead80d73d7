import './tabs.css'
import type { KeyboardEvent, ReactNode } from 'react'

export interface EditorTab {
  id: string
  label: string
  content?: ReactNode
}

interface BannerTabsProps {
  /** Ties each tab to its panel: `<prefix>-tab-<id>` and `<prefix>-panel-<id>`. */
  idPrefix: string
  tabs: EditorTab[]
  active: string | undefined
  label: string
  onSelect: (id: string) => void
}

export function BannerTabs({ idPrefix, tabs, active, label, onSelect }: BannerTabsProps) {
  return (
    <div
      className="tabs"
      role="tablist"
      aria-label={label}
      onKeyDown={event => chooseTabByKey(event, 'ArrowRight', 'ArrowLeft')}
    >
      {tabs.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          role="tab"
          id={`${idPrefix}-tab-${id}`}
          aria-controls={`${idPrefix}-panel-${id}`}
          aria-selected={id === active}
          tabIndex={id === active ? 0 : -1}
          data-editor-tab={id}
          onClick={() => onSelect(id)}
        >
          <span>{label}</span>
        </button>
      ))}
    </div>
  )
}

/** On a tab the arrow keys, Home and End choose another one of the same element and take the focus along. */
export function chooseTabByKey(event: KeyboardEvent<HTMLElement>, next: string, previous: string): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  const index = tabs.indexOf(event.target as HTMLElement)
  const targets: Record<string, number> = { [next]: index + 1, [previous]: index - 1, Home: 0, End: -1 }
  const target = targets[event.key]
  if (index < 0 || target === undefined) return
  event.preventDefault()
  const tab = tabs.at(target % tabs.length)
  tab?.click()
  tab?.focus()
}
