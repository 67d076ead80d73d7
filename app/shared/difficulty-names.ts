const DEMON_LORD_DIFFICULTY_NAMES = ['Easy', 'Normal', 'Hard', 'Brutal', 'Nightmare', 'Ultra-Nightmare']
const DIFFICULTY_NAMES = ['', 'Normal', 'Hard']

export function demonLordDifficultyName(difficulty: number): string {
  return DEMON_LORD_DIFFICULTY_NAMES[difficulty] ?? `Difficulty ${difficulty}`
}

/** Of the areas with two difficulties, 1 and 2 */
export function difficultyName(difficulty: number): string {
  return DIFFICULTY_NAMES[difficulty] || `Difficulty ${difficulty}`
}
