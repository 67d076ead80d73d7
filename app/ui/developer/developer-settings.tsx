import type { Go } from '../navigation/place.ts'
import { ErrorBoundary } from '../pieces/error-boundary.tsx'
import { lazyUnit } from '../pieces/lazy-unit.tsx'
import { DeveloperToolsTabs } from './developer-tools-tabs.tsx'

const BannerGallery = lazyUnit(() => import('../settings/banner-gallery-view.tsx'), 'BannerGalleryView')

/** The one developer view that is about no client. */
export function DeveloperSettings({ go }: { go: Go }) {
  return (
    <section className="client-panel scrolls" aria-label="Dev Settings">
      <DeveloperToolsTabs view="developer-settings" go={go} />
      <ErrorBoundary what="The banner gallery">
        <BannerGallery />
      </ErrorBoundary>
    </section>
  )
}
