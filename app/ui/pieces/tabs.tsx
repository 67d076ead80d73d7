import './tabs.css'
import { type KeyboardEvent, type ReactNode, useRef } from 'react'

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
  const buttons = useRef(new Map<string, HTMLButtonElement>())

  function onKeyDown(event: KeyboardEvent, index: number) {
    const last = tabs.length - 1
    const targets: Record<string, number> = {
      ArrowRight: index === last ? 0 : index + 1,
      ArrowLeft: index === 0 ? last : index - 1,
      Home: 0,
      End: last,
    }
    const target = tabs[targets[event.key] ?? -1]
    if (!target) return
    event.preventDefault()
    onSelect(target.id)
    buttons.current.get(target.id)?.focus()
  }

  return (
    <div className="tabs" role="tablist" aria-label={label}>
      {tabs.map(({ id, label }, index) => (
        <button
          key={id}
          ref={button => {
            if (button) buttons.current.set(id, button)
            return () => void buttons.current.delete(id)
          }}
          type="button"
          role="tab"
          id={`${idPrefix}-tab-${id}`}
          aria-controls={`${idPrefix}-panel-${id}`}
          aria-selected={id === active}
          tabIndex={id === active ? 0 : -1}
          data-editor-tab={id}
          onClick={() => onSelect(id)}
          onKeyDown={event => onKeyDown(event, index)}
        >
          <span>{label}</span>
        </button>
      ))}
    </div>
  )
}
