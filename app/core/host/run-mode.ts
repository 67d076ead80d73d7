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

export function readRunMode(switches: string[], environment: NodeJS.ProcessEnv, installed: boolean): RunMode {
  const acceptance = switches.find(text => text.startsWith(acceptanceSwitch))
  return {
    demo: switches.includes('--demo') || environment.CORVA_DEMO === '1',
    developerTools: !installed && switches.includes('--dev'),
    smoke: switches.includes('--smoke'),
    acceptanceScript: acceptance === undefined ? null : acceptance.slice(acceptanceSwitch.length),
  }
}

/** The window of a smoke or acceptance run is never shown. */
export function isHeadless({ smoke, acceptanceScript }: RunMode): boolean {
  return smoke || acceptanceScript !== null
}
