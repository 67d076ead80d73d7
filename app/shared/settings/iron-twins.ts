import { boolean, type Infer, record } from '../shape.ts'

export const ironTwinsPolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** Buys the game's key refill for 150 gems on a Sunday (UTC). */
  purchaseSundayKeys: boolean,
})

export type IronTwinsPolicy = Infer<typeof ironTwinsPolicy>

export const ironTwinsDefaults: IronTwinsPolicy = { enabled: false, purchaseSundayKeys: false }
