/*
 * Maps the window's requests to the services that answer them, in two groups. Those for game
 * pictures pass the identity on unchecked, and the service has to judge it; those for the gallery
 * may first ask the operator for a file.
 */
import type { GalleryPicture } from '../../shared/banner-gallery.ts'
import type { PlainHandlers } from '../../shared/requests.ts'
import type { OpenFileDialog, Sender, Shell } from '../../shell/platform.ts'
import type { AccountProfiles } from './account-profiles.ts'
import type { BannerArtwork } from './banner-artwork.ts'
import type { HeroPortraits } from './hero-portraits.ts'

/**
 * The filter only guides the choice; it says nothing about what the file contains.
 */
const CATALOG_DIALOG: OpenFileDialog = {
  title: 'Connect the artwork gallery',
  filter: { name: 'Gallery catalog', extensions: ['json'] },
}
const PICTURE_DIALOG: OpenFileDialog = {
  title: 'Choose banner artwork',
  filter: { name: 'Images', extensions: ['png', 'jpg', 'jpeg', 'webp'] },
}

interface PictureRequestServices {
  demo: boolean
  profiles: AccountProfiles
  portraits: HeroPortraits
}

/** The window's requests for pictures out of the game. */
export function pictureRequests({ demo, profiles, portraits }: PictureRequestServices) {
  return {
    // In a demo the answer is empty and the service is not called, so no client is needed and no
    // folder is read.
    getAccountProfile: identity => (demo ? null : profiles.refresh(identity)),
    getHeroPortraits: (identity, typeIds) => (demo ? {} : portraits.load(identity, typeIds)),
  } satisfies PlainHandlers
}

/** The window's requests for pictures that the operator chooses. */
export function galleryRequests(artwork: BannerArtwork, chooseFile: Shell['chooseFile']) {
  /** Null when the operator cancels the dialog. */
  async function withChosenFile<T>({ window }: Sender, dialog: OpenFileDialog, use: (file: string) => Promise<T>) {
    // The dialog gets the window that sent the request. `use` runs only after a file was chosen,
    // so cancelling changes nothing.
    const file = await chooseFile(dialog, window)
    return file === null ? null : use(file)
  }
  return {
    'bannerGallery.list': (): Promise<GalleryPicture[] | null> => artwork.list(),
    'bannerGallery.connect': (sender: Sender) => withChosenFile(sender, CATALOG_DIALOG, file => artwork.connect(file)),
    'bannerGallery.import': (id: string) => artwork.importFromCatalog(id),
    'bannerGallery.choose': (sender: Sender) =>
      withChosenFile(sender, PICTURE_DIALOG, file => artwork.importFile(file)),
  }
}
