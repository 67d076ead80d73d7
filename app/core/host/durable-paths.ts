import { readdirSync, rmSync } from 'node:fs'
import { join, parse } from 'node:path'
import type { Shell } from '../../shell/platform.ts'
import { migrateLegacyData } from '../files/legacy-copy.ts'

/** Names of state that the first versions kept in the checkout. */
const LEGACY_NAMES = [
  'classic-arena',
  'shop-rewards',
  'quest-rewards',
  'playtime-rewards',
  'iron-twins',
  'demon-lord',
  'doom-tower',
  'tag-arena',
  'grim-forest',
  'daily-policy.sqlite',
  'desktop-actions.json',
  'resource-history.sqlite',
]

/** Here only the core writes. In other folders the engine leaves files of its own, which may tell what it did last. */
const OWN_FOLDERS = ['desktop-actions', 'squad-gear', 'profile-art', 'hero-portraits', 'banner-artwork']

/** Demo mode keeps a variant of its own of each durable file or folder. */
export function durableName(name: string, demo: boolean): string {
  if (!demo) return name
  const { name: stem, ext } = parse(name)
  return `${stem}-demo${ext}`
}

/** Recordings of a checkout stay in it; everything else is in the profile. */
export function artifactsFolder({ installed, folders }: Pick<Shell, 'installed' | 'folders'>, profile: string): string {
  return installed ? profile : join(folders.projectRoot, 'artifacts')
}

export function copyLegacyState(artifacts: string, profile: string, demo: boolean): void {
  for (const name of LEGACY_NAMES.map(live => durableName(live, demo)))
    migrateLegacyData(join(profile, name), join(artifacts, name), line => console.log(line))
}

/** Removes what a core that was killed was just writing; only before this one writes anything. */
export function removeUnfinished(profile: string, demo: boolean): void {
  for (const name of OWN_FOLDERS)
    try {
      const folder = join(profile, durableName(name, demo))
      for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' }))
        if (file.endsWith('.tmp')) rmSync(join(folder, file), { force: true })
    } catch {
      // It only takes up room.
    }
}
