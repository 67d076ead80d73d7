/*
 * Builds the sources of pictures, gives each its own folder below `profile`, and joins their
 * requests into one set of handlers. Account profiles and hero portraits share the same
 * `bindings`, so both judge a client by the same state.
 */
import { join } from 'node:path'
import type { Shell } from '../../shell/platform.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import { AccountProfiles } from './account-profiles.ts'
import { BannerArtwork } from './banner-artwork.ts'
import { HeroPortraits } from './hero-portraits.ts'
import { galleryRequests, pictureRequests } from './requests.ts'

interface PicturesOptions {
  /**
   * The path of a folder, not the profile of an account.
   */
  profile: string
  bindings: ClientBindings
  chooseFile: Shell['chooseFile']
  demo: boolean
  developerTools: boolean
}

/** Pictures out of the game, and those that the operator brings. */
export function openPictures({ profile, bindings, chooseFile, demo, developerTools }: PicturesOptions) {
  // Without developer tools the variable is ignored, even when it is set.
  const catalog = developerTools ? process.env.CORVA_BANNER_CATALOG : undefined
  const artwork = new BannerArtwork(join(profile, 'banner-artwork'), catalog)
  const profiles = new AccountProfiles({ bindings, folder: join(profile, 'profile-art') })
  const portraits = new HeroPortraits({ bindings, folder: join(profile, 'hero-portraits') })
  return {
    profiles,
    /** Answers the page's addresses of pictures. */
    serve: (address: string) => artwork.serve(address, developerTools),
    requests: { ...pictureRequests({ demo, profiles, portraits }), ...galleryRequests(artwork, chooseFile) },
    stop() {},
  }
}
