import './banner-gallery.css'
import { useState } from 'react'
import type { GalleryPicture } from '../../../shared/banner-gallery.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { Api } from '../../../shared/requests.ts'
import { useAnswer } from '../../feeds/answer.ts'
import type { LiveryChoice } from '../../look/heraldry.ts'
import { AreaBanner } from '../../pieces/banner/area-banner.tsx'
import { AreaSceneArt } from '../../pieces/banner/area-scene-art.tsx'
import { BANNER_SLOTS, bannerArtSource, RUN_ORDER_SLOT } from '../../pieces/banner/banner-art.ts'
import { type BannerSettings, saveBannerSettings } from '../../pieces/banner/banner-settings.ts'
import { Button } from '../../pieces/button.tsx'
import { Dialog } from '../../pieces/dialog.tsx'
import { ArtworkPicker, type ArtworkSource } from './artwork-picker.tsx'
import { BannerControls } from './banner-controls.tsx'
import { applyBannerLayout, type BannerDraft, draftOf, savedPoint } from './banner-draft.ts'
import { slotLabel } from './slot-label.ts'

export interface BannerGalleryProps {
  api: NonNullable<Api['bannerGallery']>
  heraldry: LiveryChoice
  settings: BannerSettings
  onChange: (settings: BannerSettings) => void
}

/** Lays a picture into a banner of the window. Until it is applied only the preview shows it. */
export function BannerGalleryDialog({
  api,
  heraldry,
  settings,
  onChange,
  onClose,
}: BannerGalleryProps & { onClose: () => void }) {
  const [draft, setDraft] = useState(() => draftOf(RUN_ORDER_SLOT, heraldry, settings))
  const [source, setSource] = useState<ArtworkSource>('builtin')
  const [busy, setBusy] = useState(false)
  const [status, setStatus] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const gallery = useAnswer<GalleryPicture[] | null>({ about: 'gallery', ask: api.list })

  function edit(change: Partial<BannerDraft>) {
    setDraft({ ...draft, ...change })
    setStatus(null)
    setError(null)
  }

  async function whileBusy(work: () => Promise<void>) {
    setBusy(true)
    setError(null)
    await work().catch(failure => setError(messageOf(failure)))
    setBusy(false)
  }

  const connect = () =>
    whileBusy(async () => {
      const pictures = await api.connect()
      if (!pictures) return
      gallery.adopt(pictures)
      setSource('gallery')
    })

  /** The preview never shows what cannot be drawn. */
  const load = (choose: () => Promise<string | null>) =>
    whileBusy(async () => {
      const artwork = await choose()
      if (artwork === null) return
      const src = bannerArtSource(draft.slot, heraldry, artwork)
      if (!src) throw new Error('Artwork is unavailable.')
      await decoded(src)
      edit({ layout: { ...draft.layout, artwork } })
    })

  function apply(asPreset: boolean) {
    try {
      const next = applyBannerLayout(settings, heraldry, draft, asPreset)
      store(next)
      onChange(next)
      edit({ from: asPreset ? savedPoint(next, heraldry, draft) : draft.from })
      setStatus(asPreset ? `Saved and applied ${draft.name.trim()}.` : `Applied to ${slotLabel(draft.slot, heraldry)}.`)
    } catch (failure) {
      setStatus(null)
      setError(messageOf(failure))
    }
  }

  return (
    <Dialog title="Banner Gallery" wide onCancel={onClose} actions={<Button onClick={onClose}>Close</Button>}>
      <div className="banner-gallery">
        <div className="banner-preview">
          <AreaBanner
            key={draft.slot}
            areaId={draft.slot}
            heraldry={heraldry}
            preview={draft.layout}
            fallback={<AreaSceneArt areaId={draft.slot} />}
          />
          <b>{BANNER_SLOTS.find(({ id }) => id === draft.slot)?.name}</b>
        </div>
        <BannerControls
          draft={draft}
          heraldry={heraldry}
          settings={settings}
          busy={busy}
          status={busy ? 'Loading artwork…' : status}
          onEdit={edit}
          onSlot={slot => edit(draftOf(slot, heraldry, settings))}
          onApply={apply}
        />
        <ArtworkPicker
          gallery={gallery.answer}
          source={source}
          artwork={draft.layout.artwork}
          busy={busy}
          error={error ?? gallery.error}
          onSource={setSource}
          onConnect={connect}
          onChooseFile={() => load(api.choose)}
          onPick={id =>
            source === 'gallery' ? load(() => api.import(id)) : edit({ layout: { ...draft.layout, artwork: id } })
          }
        />
      </div>
    </Dialog>
  )
}

function store(settings: BannerSettings): void {
  try {
    saveBannerSettings(settings)
  } catch (cause) {
    throw new Error('Banner settings could not be saved. Your edits are still in the preview.', { cause })
  }
}

async function decoded(src: string): Promise<void> {
  const image = new Image()
  image.src = src
  await image.decode().catch(cause => {
    throw new Error('Artwork could not be loaded.', { cause })
  })
}
