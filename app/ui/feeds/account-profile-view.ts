import type { AccountProfile } from '../../shared/account-profile.ts'
import { accountOf } from '../../shared/snapshot/reading.ts'
import { AccountPolls, useAccountPoll } from './account-polls.ts'
import type { Client } from './workspace-mirror.ts'

const gameProfiles = new AccountPolls(identity => window.api.getAccountProfile(identity), 60_000)

/** How an account shows itself: by its name and its picture in the game. */
export interface AccountProfileView {
  displayName: string
  /** Null until the game told it */
  inGameName: string | null
  /** The name in the last snapshot */
  accountName: string | null
  avatar?: { src: string; frame?: FrameStyle; frameSrc?: string }
}

/** Frames that the window draws itself */
export type FrameStyle = 'crimson' | 'gilded'

/** The pictures of the sample accounts, by account id */
const DEMO_PROFILES: Record<number, AccountProfileView['avatar']> = {
  10100: { src: './profile-fixtures/aster-avatar.svg', frame: 'crimson' },
  10200: { src: './profile-fixtures/rowan-avatar.svg', frame: 'gilded' },
  10400: { src: './profile-fixtures/ember-avatar.svg' },
}

export function useAccountProfile(client: Client, demo: boolean): AccountProfileView {
  const profile = useGameProfile(client, demo)
  return profileView(client, demo, profile)
}

function profileView(client: Client, demo: boolean, profile: AccountProfile | null): AccountProfileView {
  const accountName = accountOf(client.result)?.DisplayName || null
  if (demo) {
    const avatar = DEMO_PROFILES[client.identity?.accountId ?? 0]
    return { displayName: client.name, inGameName: accountName, accountName, avatar }
  }
  return {
    displayName: profile?.displayName || client.name,
    inGameName: profile?.displayName || null,
    accountName,
    avatar: profile?.avatar ? { src: profile.avatar, frameSrc: profile.frame ?? undefined } : undefined,
  }
}

/** A profile that could not be read is simply not there: the snapshot’s name and a drawn bust stand for it. */
function useGameProfile({ phase, identity }: Client, demo: boolean): AccountProfile | null {
  const { status, error } = useAccountPoll(gameProfiles, phase === 'attached' && !demo ? identity : null)
  return error === null ? status : null
}
