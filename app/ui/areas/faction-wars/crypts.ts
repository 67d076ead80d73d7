import { HARD, NORMAL } from '../../../shared/settings/difficulty.ts'
import { AUTOMATIC, type CryptRule } from '../../../shared/settings/faction-wars.ts'
import { INT32_MAX } from '../../../shared/shape.ts'
import type { Option } from '../../pieces/select.tsx'
import { FACTION_CRYPTS } from '../../words/factions.ts'

const STAGES = Array.from({ length: 21 }, (_, stage) => stage + 1)

/** A rule as a select holds it; without one the crypt is skipped. */
export function cryptChoiceValue(rule: CryptRule | undefined): string {
  return rule ? `${rule.difficultyId}:${rule.stageNumber}` : ''
}

export const CRYPT_CHOICES: (Option<string> | { label: string; options: Option<string>[] })[] = [
  { value: '', label: 'No stage' },
  { value: `${AUTOMATIC}:0`, label: 'Auto · highest cleared, Hard preferred' },
  { label: 'Hard', options: STAGES.map(stage => ({ value: `${HARD}:${stage}`, label: `Hard stage ${stage}` })) },
  { label: 'Normal', options: STAGES.map(stage => ({ value: `${NORMAL}:${stage}`, label: `Normal stage ${stage}` })) },
]

/** Crypts are played until their keys are spent. */
const NO_KEY_LIMIT = INT32_MAX

/** The rules with another choice for one crypt, in the order of the crypts */
export function withCryptChoice(rules: readonly CryptRule[], cryptId: number, choice: string): CryptRule[] {
  const [difficulty, stageNumber = 0] = choice.split(':').map(Number)
  const difficultyId = ([HARD, NORMAL] as const).find(id => id === difficulty) ?? AUTOMATIC
  const chosen: CryptRule | undefined = choice
    ? { cryptId, difficultyId, stageNumber, dailyKeyLimit: NO_KEY_LIMIT }
    : undefined
  return FACTION_CRYPTS.flatMap(({ id }) => (id === cryptId ? chosen : rules.find(rule => rule.cryptId === id)) ?? [])
}
