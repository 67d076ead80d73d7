/** What the routine says of itself under a code, where the point of its own sentence comes late or not at all */
export const BY_CODE: Record<string, string> = {
  DAILY_POLICY_UNAVAILABLE: 'The saved settings can’t be read.',
  DOOM_TOWER_DIFFICULTY_ABSENT: 'Its floors are not read.',
  DOOM_TOWER_ROOM_KEYS_INSUFFICIENT: 'No silver key for a secret room.',
  DOOM_TOWER_ROOM_NOT_A_PLUS_FIVE_DAY: 'No quest gives five silver keys today.',
  DOOM_TOWER_SILVER_NORMAL_BOSS_EXCLUDED: 'Silver keys are for Hard bosses only.',
  DOOM_TOWER_SILVER_NOT_CLEARED: 'The chosen boss is yet to be beaten.',
  DOOM_TOWER_SILVER_NOT_OPENED: 'The chosen boss can’t be repeated yet.',
  DOOM_TOWER_SILVER_ROOM_PENDING: 'The secret room is fought first.',
  DOOM_TOWER_SILVER_STATE_INCOMPLETE: 'The rotation is not read.',
  DOOM_TOWER_SILVER_TARGET_ABSENT: 'The chosen boss is not in this rotation.',
  DOOM_TOWER_SILVER_TYPE_UNKNOWN: 'The floor of the chosen boss is unknown.',
}

/** The same for sentences without a code */
export const IN_SHORT: [long: RegExp, short: string][] = [
  [/^(?:the stored policy|Saved Campaign team) for account \d+ is unreadable/, 'settings unreadable'],
  [/^reward unclaimed: see (Account Settings, Quest rewards) — /, 'unclaimed: $1 — '],
  [/^Market stock checked\. Next refresh at /, 'next Market stock at '],
  [/^a background run .* is active; .*/, 'waiting for the background battle'],
  [/^waiting for the background battle and its results to settle/, 'waiting for the background battle'],
  [/^waiting for the task retry interval; .*/, 'waiting for its next try'],
  [/^a finished background run \(.*/, 'waiting for the results of the last battle'],
  [/^Reconcile the .* foreground$/, 'Go on from the screen that is open'],
  [/^Reconcile the previous /, 'Check the previous '],
  [/^waiting for \S+ background accounting .*/, 'waiting for the results of the last battle'],
  [/^the observed silver-key stock \((\d+)\) cannot cover a 2× Super Raid/, 'silver keys: $1, a Super Raid takes 2'],
  [/^no silver-key boss-type target is configured .*/, 'choose a boss for the silver keys'],
  [/^a confirmed Tag Arena series loss .*/, 'Tag Team Arena stopped by a loss until the next Start'],
  [/^no saved Classic Arena rules .*/, 'save the Classic Arena rules first'],
  [/^(?:Arena|Demon Lord|Doom Tower silver) navigation waits /, 'waits '],
]

/** Why a task waits, without codes and with its point in front: most places have room for one line. */
export function plainCause(cause: string): string {
  // Several sentences with codes of their own can follow each other.
  const told = cause.split(/ (?=[A-Z]+_[A-Z_]+: )/).map(part => {
    const [, code = '', text = part] = /^([A-Z]+_[A-Z_]+): (.*)$/s.exec(part) ?? []
    return BY_CODE[code] ?? IN_SHORT.reduce((rest, [long, short]) => rest.replace(long, short), text)
  })
  return [...new Set(told)].join(' ')
}
