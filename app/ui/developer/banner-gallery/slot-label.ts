import { HERALDRY, type LiveryChoice } from '../../look/heraldry.ts'
import { BANNER_SLOTS, RUN_ORDER_SLOT } from '../../pieces/banner/banner-art.ts'

/** The Run order has a banner for each livery. */
export function slotLabel(slot: string, heraldry: LiveryChoice): string {
  const name = BANNER_SLOTS.find(({ id }) => id === slot)?.name ?? slot
  if (slot !== RUN_ORDER_SLOT) return name
  return `${name} · ${heraldry === 'keep' ? 'Cartographer’s Keep' : HERALDRY[heraldry].name}`
}
