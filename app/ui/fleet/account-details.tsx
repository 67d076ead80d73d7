import type { MouseEvent, ReactNode } from 'react'
import type { AccountProfileView } from '../feeds/account-profile-view.ts'
import { Icon } from '../look/icon.tsx'
import { Actions, Button } from '../pieces/button.tsx'
import { FactList } from '../pieces/entry.tsx'
import { Refusal } from '../pieces/message.tsx'
import { Popover } from '../pieces/popover.tsx'
import { AccountAvatar } from './account-avatar.tsx'
import type { AccountHand } from './account-control.ts'
import type { FleetCardSummary } from './card-summary.ts'

interface AccountPortraitProps {
  profile: AccountProfileView
  /** The popover with the account’s details */
  detailsId: string
  tabIndex?: number
}

/**
 * The picture opens the details from the keyboard and with the right button. The left button is for choosing the
 * account and must not open anything by accident.
 */
export function AccountPortrait({ profile, detailsId, tabIndex }: AccountPortraitProps) {
  const { displayName, avatar } = profile
  const bust: ReactNode = <Icon name="bust" />
  return (
    <button
      type="button"
      className="details-opener"
      aria-label={`Account details for ${displayName}`}
      tabIndex={tabIndex}
      popoverTarget={detailsId}
      onClick={event => event.detail > 0 && event.preventDefault()}
      onContextMenu={openDetails}
    >
      {avatar ? <AccountAvatar key={avatar.src} {...avatar} fallback={bust} /> : bust}
    </button>
  )
}

function openDetails(event: MouseEvent<HTMLButtonElement>) {
  event.preventDefault()
  event.currentTarget.click()
}

interface AccountDetailsProps {
  id: string
  profile: AccountProfileView
  summary: FleetCardSummary
  demo: boolean
  hand: AccountHand
}

export function AccountDetails({ id, profile, summary, demo, hand }: AccountDetailsProps) {
  const { displayName, inGameName, accountName } = profile
  const { identity, killable } = summary
  const { control, pressed, error } = hand
  return (
    <Popover id={id} label={`Account details for ${displayName}`}>
      <FactList
        items={[
          { label: 'In-game name', value: inGameName ?? 'Unknown' },
          { label: 'Account name', value: accountName ?? 'Unknown' },
          { label: 'Account ID', value: identity?.accountId ?? 'Unknown' },
        ]}
      />
      <Actions>
        <Button
          disabled={!killable || (pressed !== null && pressed !== 'kill')}
          busy={pressed === 'kill'}
          title={demo ? 'Available for live Raid clients' : undefined}
          onClick={() => void control.killClient()}
        >
          Kill Raid client
        </Button>
      </Actions>
      {error && <Refusal>{error}</Refusal>}
    </Popover>
  )
}
