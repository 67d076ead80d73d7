import './area-banner.css'
import { createContext, type ReactNode, use, useState } from 'react'
import type { LiveryChoice } from '../../look/heraldry.ts'
import {
  type BannerLayout,
  bannerArtSource,
  bannerSlotId,
  defaultBannerLayout,
  isHeraldicRunOrderSlot,
} from './banner-art.ts'
import type { BannerSettings } from './banner-settings.ts'

export const BannerSettingsContext = createContext<BannerSettings>({})

interface AreaBannerProps {
  /** A banner slot, or another pane that borrows a picture. */
  areaId: string
  /** Drawn where no picture can be shown. */
  fallback?: ReactNode
  heraldry?: LiveryChoice
  /** Shown in place of the layout that is in force. */
  preview?: BannerLayout
}

/** The picture of a slot, behind the words of its header. */
export function AreaBanner({ areaId, fallback, heraldry = 'keep', preview }: AreaBannerProps) {
  const settings = use(BannerSettingsContext)
  const baseline = defaultBannerLayout(areaId, heraldry)
  const layout = preview ?? settings[bannerSlotId(areaId, heraldry)]?.active ?? baseline
  const src = bannerArtSource(areaId, heraldry, layout.artwork)
  return (
    <BannerArtImage
      key={src}
      src={src}
      layout={layout}
      baseline={baseline}
      defaultSrc={bannerArtSource(areaId, heraldry, null)}
      fallback={fallback}
      factionScene={isHeraldicRunOrderSlot(areaId, heraldry)}
    />
  )
}

interface BannerArtImageProps {
  src: string | undefined
  layout: BannerLayout
  /** What is shown instead when the picture cannot be loaded. */
  defaultSrc: string | undefined
  baseline: BannerLayout
  fallback?: ReactNode
  factionScene: boolean
}

/** A new picture needs a new key: a failure is remembered. */
function BannerArtImage(props: BannerArtImageProps) {
  const { src, layout, defaultSrc, baseline, fallback, factionScene } = props
  const [failures, setFailures] = useState(0)
  const sources = src === defaultSrc ? [src] : [src, defaultSrc]
  const shown = sources[failures]
  if (!shown) return fallback
  const { x, y, zoom, fade } = failures ? baseline : layout
  return (
    <div className="banner-art" aria-hidden="true" data-faction-scene={factionScene || undefined}>
      <img
        src={shown}
        alt=""
        draggable={false}
        onError={() => setFailures(failures + 1)}
        style={{
          inlineSize: `${zoom}%`,
          blockSize: `${zoom}%`,
          left: `${((100 - zoom) * x) / 100}%`,
          top: `${((100 - zoom) * y) / 100}%`,
          objectPosition: `${x}% ${y}%`,
        }}
      />
      <i style={{ opacity: fade / 100 }} />
    </div>
  )
}
