import { useState } from 'react'
import { Button } from '../../pieces/button.tsx'
import { BannerGalleryDialog, type BannerGalleryProps } from './banner-gallery-dialog.tsx'

/** The pictures that banners can show, and how they lie in them. */
export function BannerGalleryView(props: BannerGalleryProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>Banner Gallery</Button>
      {isOpen && <BannerGalleryDialog key={props.heraldry} {...props} onClose={() => setOpen(false)} />}
    </>
  )
}
