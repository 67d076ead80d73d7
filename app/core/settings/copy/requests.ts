import type { AccountIdentity } from '../../../shared/observation.ts'
import type { CopyRequest } from '../../../shared/settings-copy.ts'
import type { Sender } from '../../../shell/platform.ts'
import type { ClassicArenaCopy } from './classic-arena-copy.ts'

/** The window's requests to copy settings from one account to another. */
export function copyRequests(copy: ClassicArenaCopy) {
  return {
    previewClassicArenaCopy: (
      { pageId }: Sender,
      source: AccountIdentity,
      destination: AccountIdentity,
      request?: CopyRequest,
    ) => copy.previewFresh(pageId, source, destination, request),
    applyClassicArenaCopy: ({ pageId }: Sender, token: string, source: AccountIdentity, destination: AccountIdentity) =>
      copy.applyFresh(pageId, token, source, destination),
  }
}
