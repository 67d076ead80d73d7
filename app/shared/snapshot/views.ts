import { type Infer, integer, nullable, record, string } from '../shape.ts'

/** One visible screen of the game. */
export const viewIdentity = record({
  Key: integer,
  /** 1 is active. */
  State: integer,
  Visibility: integer,
  /** Empty where the screen could not be identified. */
  ContextClass: string,
  /** 61, 62 or 63 on an open chest of the Grim Forest. */
  GrimForestChestRewardType: nullable(integer),
})

export type ViewIdentity = Infer<typeof viewIdentity>
