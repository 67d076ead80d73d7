export interface RunMode {
  /** Fixture clients instead of game clients; nothing reaches a game. */
  demo: boolean
  developerTools: boolean
  /** A hidden run in a disposable profile that only observes. */
  smoke: boolean
  /** Null in an ordinary run; empty when the switch names no file. */
  acceptanceScript: string | null
}

const acceptanceSwitch = '--acceptance-script='

/** What each switch does, as the operator reads it who mistyped one. */
const switches = {
  '--demo': 'shows made-up accounts; nothing reaches a game',
  '--dev': 'adds developer tools to the window; not in an installed build',
  '--smoke': 'a hidden run in a temporary profile that only observes',
  [`${acceptanceSwitch}<path>`]: 'runs a script in a hidden window, prints what it returns, and quits',
}

export function readRunMode(given: string[], environment: NodeJS.ProcessEnv, installed: boolean): RunMode {
  const acceptance = given.find(text => text.startsWith(acceptanceSwitch))
  return {
    demo: given.includes('--demo') || environment.CORVA_DEMO === '1',
    developerTools: !installed && given.includes('--dev'),
    smoke: given.includes('--smoke'),
    acceptanceScript: acceptance === undefined ? null : acceptance.slice(acceptanceSwitch.length),
  }
}

/** Why there is no start with these switches; null when there is one. A mistyped `--demo` would play for real. */
export function refusalOf(given: string[]): string | null {
  const unknown = given.find(text => !Object.hasOwn(switches, text) && !text.startsWith(acceptanceSwitch))
  if (unknown !== undefined) return `Corvane has no switch ${unknown}. It has these:\n${switchList}`
  const { acceptanceScript, smoke } = readRunMode(given, {}, false)
  return acceptanceScript === '' || (acceptanceScript !== null && smoke)
    ? 'Acceptance requires a script path and cannot run with --smoke.'
    : null
}

const switchList = Object.entries(switches)
  .map(([name, meaning]) => `  ${name.padEnd(28)}${meaning}`)
  .join('\n')

/** The window of a smoke or acceptance run is never shown. */
export function isHeadless({ smoke, acceptanceScript }: RunMode): boolean {
  return smoke || acceptanceScript !== null
}
