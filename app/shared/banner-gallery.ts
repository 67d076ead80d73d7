/** A picture that the connected gallery offers for banners. */
export interface GalleryPicture {
  id: string
  name: string
  /** Words to find it by, beside its name. */
  search: string
}
