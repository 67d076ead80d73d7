import type { Go } from '../navigation/place.ts'
import { isDeveloperView, type WindowView } from '../navigation/window-views.ts'
import { Button } from '../pieces/button.tsx'

export function AccountNavigation({ view, go }: { view: WindowView; go: Go }) {
  const label = 'Developer tools'
  return (
    <nav id="account-navigation" aria-label="Account navigation">
      <Button
        kind="quiet"
        icon="find"
        title={label}
        aria-pressed={isDeveloperView(view)}
        onClick={() => go({ to: 'view', view: 'observation' })}
      >
        {label}
      </Button>
    </nav>
  )
}
