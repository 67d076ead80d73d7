import { areaArt } from './area-art.ts'
import { heraldry } from './heraldry-pictures.ts'
import { heroMarkers } from './hero-markers.ts'
import type { Picture } from './picture-browser.ts'
import { productIcon } from './product-icon.ts'
import { profilePictures } from './profile-pictures.ts'
import { resources } from './resource-pictures.ts'

/** Every picture that ships with the window's page. */
export const pictures: Picture[] = [
  productIcon,
  ...resources,
  ...heroMarkers,
  ...heraldry,
  ...areaArt,
  ...profilePictures,
]

export const pictureFolder = new URL('../../app/ui/public/', import.meta.url)
