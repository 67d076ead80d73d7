import { useState } from 'react'
import type { GalleryPicture } from '../../../shared/banner-gallery.ts'
import { BANNER_ARTWORK } from '../../pieces/banner/banner-art.ts'
import { Button } from '../../pieces/button.tsx'
import { Segmented } from '../../pieces/choice.tsx'
import { Refusal } from '../../pieces/message.tsx'
import { TextField } from '../../pieces/text-field.tsx'

const TILES_PER_PAGE = 18

export type ArtworkSource = 'builtin' | 'gallery'

interface Tile {
  id: string
  name: string
  src: string
  search: string
}

const BUILT_IN: Tile[] = BANNER_ARTWORK.map(artwork => ({ ...artwork, search: artwork.id }))

interface ArtworkPickerProps {
  /** Null while no gallery is connected */
  gallery: GalleryPicture[] | null
  source: ArtworkSource
  /** The picture of the draft */
  artwork: string | null
  busy: boolean
  error: string | null
  onSource: (source: ArtworkSource) => void
  onConnect: () => void
  onChooseFile: () => void
  onPick: (id: string) => void
}

/** The pictures that a banner can show, page by page */
export function ArtworkPicker(props: ArtworkPickerProps) {
  const { gallery, source, artwork, busy, error, onSource, onConnect, onChooseFile, onPick } = props
  const [search, setSearch] = useState('')
  const [page, setPage] = useState(0)
  const tiles = source === 'builtin' ? BUILT_IN : (gallery ?? []).map(tileOf)
  const words = search.trim().toLowerCase().split(/\s+/)
  const found = tiles.filter(({ name, search }) =>
    words.every(word => `${name} ${search}`.toLowerCase().includes(word)),
  )
  const pages = Math.max(1, Math.ceil(found.length / TILES_PER_PAGE))
  const sources = [{ value: 'builtin' as const, label: 'Built-in artwork' }]

  function chooseSource(chosen: ArtworkSource) {
    onSource(chosen)
    setSearch('')
    setPage(0)
  }

  return (
    <section className="artwork-picker" aria-label="Artwork choices">
      <div>
        <Segmented<ArtworkSource>
          label="Artwork source"
          value={source}
          options={gallery ? [...sources, { value: 'gallery', label: 'Connected gallery' }] : sources}
          onChange={chooseSource}
        />
        <Button kind="quiet" disabled={busy} onClick={onConnect}>
          {gallery ? 'Reconnect gallery…' : 'Connect gallery…'}
        </Button>
        <Button kind="quiet" disabled={busy} onClick={onChooseFile}>
          Choose image…
        </Button>
      </div>
      {error && <Refusal>{error}</Refusal>}
      <TextField
        type="search"
        aria-label="Search artwork"
        placeholder="Search artwork"
        value={search}
        onChange={text => {
          setSearch(text)
          setPage(0)
        }}
      />
      {found.length === 0 && <p>No artwork matches this search.</p>}
      <ul>
        {found.slice(page * TILES_PER_PAGE, (page + 1) * TILES_PER_PAGE).map(({ id, name, src }) => (
          <li key={id}>
            <button
              type="button"
              title={name}
              disabled={busy}
              aria-pressed={source === 'builtin' ? id === artwork : undefined}
              onClick={() => onPick(id)}
            >
              <img src={src} alt="" loading="lazy" />
              <span className="cut">{name}</span>
            </button>
          </li>
        ))}
      </ul>
      {pages > 1 && (
        <nav aria-label="Artwork pages">
          <Button kind="quiet" disabled={page === 0} onClick={() => setPage(page - 1)}>
            Previous
          </Button>
          Page {page + 1} of {pages}
          <Button kind="quiet" disabled={page === pages - 1} onClick={() => setPage(page + 1)}>
            Next
          </Button>
        </nav>
      )}
    </section>
  )
}

function tileOf({ id, name, search }: GalleryPicture): Tile {
  return { id, name, search, src: `corva-art://thumb/${id}` }
}
