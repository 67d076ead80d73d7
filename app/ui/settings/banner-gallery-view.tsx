import { NotThereYet } from '../pieces/not-there-yet.tsx'

/** The pictures that banners can show, and how they lie in them. */
export function BannerGalleryView() {
  return <NotThereYet what="The banner gallery" />
}
