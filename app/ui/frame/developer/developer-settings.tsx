import { NotThereYet } from '../not-there-yet.tsx'
import type { Go } from '../place.ts'
import { DeveloperToolsTabs } from './developer-tools-tabs.tsx'

/** The one developer view that is about no client. */
export function DeveloperSettings({ go }: { go: Go }) {
  return (
    <section className="client-panel scrolls" aria-label="Dev Settings">
      <DeveloperToolsTabs view="developer-settings" go={go} />
      <NotThereYet what="The banner gallery" />
    </section>
  )
}
