import { championFamilyBase } from '../../../shared/champions.ts'
import { wholeNumber } from '../../pieces/number.ts'

/** How many families of champions an arena can stay away from */
export const MAX_AVOIDED = 256

/** The families with that of the champion added, or taken out if it was among them. A full list takes no more. */
export function toggleAvoided(avoided: number[], typeId: number): number[] {
  const family = championFamilyBase(typeId)
  if (avoided.includes(family)) return avoided.filter(other => other !== family)
  return avoided.length < MAX_AVOIDED ? [...avoided, family].sort((one, other) => one - other) : avoided
}

/** The type id that was typed, or null when the text is none. */
export function typedChampionId(text: string): number | null {
  return wholeNumber(text.trim(), { min: 1, max: 2 ** 31 - 1 })
}
