import type { Go } from '../place.ts'
import { DEVELOPER_VIEWS, type WindowView } from '../window-views.ts'

interface DeveloperToolsTabsProps {
  view: WindowView
  go: Go
}

export function DeveloperToolsTabs({ view, go }: DeveloperToolsTabsProps) {
  const gallery = { view: 'developer-settings', label: 'Dev Settings' } as const
  return (
    <nav className="segmented" aria-label="Developer tools tabs">
      {[...DEVELOPER_VIEWS, ...(window.api.bannerGallery ? [gallery] : [])].map(tab => (
        <button
          key={tab.view}
          type="button"
          aria-pressed={tab.view === view}
          onClick={() => go({ to: 'view', view: tab.view })}
        >
          {tab.label}
        </button>
      ))}
    </nav>
  )
}
