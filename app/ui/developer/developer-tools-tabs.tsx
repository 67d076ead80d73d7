import type { Go } from '../navigation/place.ts'
import type { WindowView } from '../navigation/window-views.ts'
import { Segmented } from '../pieces/choice.tsx'
import type { Option } from '../pieces/select.tsx'

const DEVELOPER_VIEWS: Option<WindowView>[] = [
  { value: 'observation', label: 'Observation' },
  { value: 'events', label: 'Events' },
  { value: 'diagnostic', label: 'Diagnostic logs' },
  { value: 'areas', label: 'Browse areas' },
]

const GALLERY_VIEW: Option<WindowView> = { value: 'developer-settings', label: 'Dev Settings' }

interface DeveloperToolsTabsProps {
  view: WindowView
  go: Go
}

export function DeveloperToolsTabs({ view, go }: DeveloperToolsTabsProps) {
  const options = window.api.bannerGallery ? [...DEVELOPER_VIEWS, GALLERY_VIEW] : DEVELOPER_VIEWS
  return (
    <nav aria-label="Developer tools tabs">
      <Segmented label="Developer tools" value={view} options={options} onChange={view => go({ to: 'view', view })} />
    </nav>
  )
}
