import { messageOf } from '../../shared/message-of.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { accountIdentityKey } from '../feeds/account-identity.ts'
import { pushBotState } from '../feeds/bot-state.ts'
import { useKeyed } from '../feeds/keyed.ts'
import { Listenable, useListenable } from '../feeds/listenable.ts'
import { pauseAccountRoutine, pushRoutineStatus, refreshRoutineStatus } from '../feeds/routine-status.ts'

type Control = 'run' | 'pause' | 'kill'

interface AccountControlState {
  /** The control whose answer is awaited; until then no other one is heard. */
  pressed: Control | null
  /** Why the last one was refused */
  error: string | null
}

/** The operator’s own hand on one account. */
class AccountControl extends Listenable<AccountControlState> {
  readonly #identity: AccountIdentity | null

  constructor(identity: AccountIdentity | null) {
    super({ pressed: null, error: null })
    this.#identity = identity
  }

  toggleRunning(isRunning: boolean): Promise<void> {
    return this.#press('run', async identity => {
      pushBotState(identity, await window.api.setAccountBotRunning(identity, !isRunning))
      refreshRoutineStatus(identity)
    })
  }

  togglePause(isPaused: boolean): Promise<void> {
    return this.#press('pause', async identity => {
      const change = isPaused ? window.api.resumeDailyRoutine(identity) : pauseAccountRoutine(identity)
      pushRoutineStatus(identity, await change)
    })
  }

  /** The core asks the operator first. */
  killClient(): Promise<void> {
    return this.#press('kill', identity => window.api.terminateRaidClient(identity))
  }

  async #press(pressed: Control, act: (identity: AccountIdentity) => Promise<void>): Promise<void> {
    if (!this.#identity || this.state.pressed) return
    this.renew({ pressed, error: null })
    const error = await act(this.#identity).then(() => null, messageOf)
    this.renew({ pressed: null, error })
  }
}

export interface AccountHand extends AccountControlState {
  control: AccountControl
}

/** Another account on the same client has its own. */
export function useAccountControl(identity: AccountIdentity | null): AccountHand {
  const key = identity ? accountIdentityKey(identity) : 'none'
  const control = useKeyed(key, () => new AccountControl(identity))
  return { control, ...useListenable(control) }
}
