import type { LiveryChoice } from '../look/heraldry.ts'
import type { Go } from '../navigation/place.ts'
import type { BannerSettings } from '../pieces/banner/banner-settings.ts'
import { ErrorBoundary } from '../pieces/error-boundary.tsx'
import { lazyUnit } from '../pieces/lazy-unit.tsx'
import { Page } from '../pieces/section.tsx'
import { DeveloperToolsTabs } from './developer-tools-tabs.tsx'

const BannerGallery = lazyUnit(() => import('./banner-gallery/banner-gallery-view.tsx'), 'BannerGalleryView')

interface DeveloperSettingsProps {
  heraldry: LiveryChoice
  banners: BannerSettings
  onBanners: (settings: BannerSettings) => void
  go: Go
}

/** The one developer view that is about no client. */
export function DeveloperSettings({ heraldry, banners, onBanners, go }: DeveloperSettingsProps) {
  const { bannerGallery } = window.api
  return (
    <section className="client-panel scrolls" aria-label="Dev Settings">
      <DeveloperToolsTabs view="developer-settings" go={go} />
      <ErrorBoundary what="The banner gallery">
        {bannerGallery && (
          <Page>
            <BannerGallery api={bannerGallery} heraldry={heraldry} settings={banners} onChange={onBanners} />
          </Page>
        )}
      </ErrorBoundary>
    </section>
  )
}
