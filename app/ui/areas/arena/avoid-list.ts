import { championFamilyBase } from '../../../shared/champions.ts'
import { INT32_MAX } from '../../../shared/shape.ts'
import { wholeNumber } from '../../pieces/number.ts'

/** How many families of champions an arena can stay away from */
export const MAX_AVOIDED = 256

/** The families with that of the champion added, or taken out if it was among them. A full list takes no more. */
export function toggleAvoided(avoided: number[], typeId: number): number[] {
  const family = championFamilyBase(typeId)
  if (avoided.includes(family)) return avoided.filter(other => other !== family)
  return avoided.length < MAX_AVOIDED ? [...avoided, family].sort((one, other) => one - other) : avoided
}

/** Why the typed champion cannot be added or taken out; null when it can. */
export function avoidRefusal(text: string, avoided: number[]): string | null {
  const isFull = () => toggleAvoided(avoided, Number(text)) === avoided
  return typeIdRefusal(text) ?? (isFull() ? 'Avoid list is at the 256 champion limit.' : null)
}

/** Why a text is no champion’s type id; null when it is one. */
export function typeIdRefusal(text: string): string | null {
  if (!/^\d+$/.test(text)) return 'Enter a positive champion type ID.'
  return wholeNumber(text, { min: 1, max: INT32_MAX }) === null ? 'Champion type ID is out of range.' : null
}
