import type { AccountIdentity } from '../../shared/observation.ts'
import type { BotStatus } from '../../shared/requests.ts'
import { AccountPolls, useAccountPoll } from './account-polls.ts'

const botStates = new AccountPolls(identity => window.api.getAccountBotStatus(identity))

/** Whether the operator has started the account; null while unread, also after a failed read. */
export function useBotState(identity: AccountIdentity | null): BotStatus['state'] | null {
  const { status, error } = useAccountPoll(botStates, identity)
  return error === null ? (status?.state ?? null) : null
}

/** For the states that Start and Stop answer with. */
export function pushBotState(identity: AccountIdentity, status: BotStatus): void {
  botStates.push(identity, status)
}
