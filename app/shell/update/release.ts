import { faultText, fits, type Infer, matching, record } from '../../shared/shape.ts'

const versionForm = matching(/^\d{1,9}(\.\d{1,9}){2}(-[0-9A-Za-z-]+(\.[0-9A-Za-z-]+)*)?$/)

/**
 * What a release manifest says, one `name: value` a line, with room for empty lines and comments:
 *
 *     version: 1.4.0
 *     installer: Corvane-1.4.0.exe
 *     size: 104857600
 *     sha512: 9b71d224…
 */
const manifestMembers = record({
  version: versionForm,
  /** The installer's file name; it lies beside the manifest. */
  installer: matching(/^\w[\w.-]*\.exe$/),
  /** In bytes. */
  size: matching(/^[1-9]\d{0,11}$/),
  /** In hexadecimal digits. */
  sha512: matching(/^[0-9a-f]{128}$/),
})

export type Release = Omit<Infer<typeof manifestMembers>, 'size'> & { size: number }

export function parseRelease(manifest: string): Release {
  const lines = manifest.split(/\r?\n/).filter(line => line !== '' && !line.startsWith('#'))
  const members: unknown = Object.fromEntries(lines.map(line => line.split(/: (.*)/, 2)))
  if (!fits(manifestMembers, members))
    throw new Error(`Invalid release manifest: ${faultText(manifestMembers, members, 'manifest')}.`)
  return { ...members, size: Number(members.size) }
}

export function isVersion(text: string): boolean {
  return fits(versionForm, text)
}

/** By the usual order of versions, in which a preview comes before its release. */
export function isNewer(version: string, than: string): boolean {
  return sortKey(version) > sortKey(than)
}

/** Text that sorts as versions do: numbers by value and before names, and no preview after any. */
function sortKey(version: string): string {
  const [, numbers = '', preview = '~'] = version.match(/^([^-]*)-?(.+)?$/) ?? []
  const parts = [...numbers.split('.'), ...preview.split('.')]
  return parts.map(part => (/^\d+$/.test(part) ? `0${part.padStart(20, '0')}` : `1${part}`)).join(' ')
}
