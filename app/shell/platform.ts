/** What the core sees of the desktop layer. Everything here is a type; `createShell` in `shell.ts` makes the real one. */

export interface Folders {
  /** Per-user roaming data: %APPDATA% on Windows, $XDG_CONFIG_HOME or ~/.config elsewhere. */
  appData: string
  temp: string
  downloads: string
  home: string
  /** Shipped data and programs: `resources/` of an installed build, the project root otherwise. */
  resources: string
  /** The folder that holds `app/`. */
  projectRoot: string
}

export interface ShellEvents {
  ready: []
  /** No window is open, though the operator has closed none: it went by itself, or there was none yet. */
  activate: []
  allWindowsClosed: []
  /** Once, whatever started the quit. */
  beforeQuit: []
}

export interface Shell {
  readonly folders: Folders
  /** True for the packaged product, false for a checkout. */
  readonly installed: boolean
  readonly version: string
  on<E extends keyof ShellEvents>(event: E, listener: (...args: ShellEvents[E]) => void): void
  /** Where the window keeps its own data; set before the shell is ready. */
  setUserData(folder: string): void
  /** False when another running copy holds the lock of this user-data folder. */
  takeInstanceLock(): boolean
  /** Announces `ready` once the start-up code has run to its end. */
  start(): void
  /** Runs the `beforeQuit` listeners once, closes every window and ends the process with the pending exit code. */
  quit(): void
  /** The code with which an ordinary quit ends the process. */
  exitCode: number
  /** Ends the process at once, without quit steps. */
  exit(code: number): never
  openWindow(options: WindowOptions): AppWindow
  readonly windows: readonly AppWindow[]
  /** Answers pictures and other resources of a private scheme that pages name in their markup. */
  serveScheme(scheme: string, serve: (url: string) => Promise<SchemeResponse>): void
  /** Waits until the operator has read it; shows nothing where there is no display. */
  showErrorBox(title: string, text: string): void
  /** Resolves to the index of the button that the operator chose; closing the box chooses `cancel`. */
  showWarning(window: AppWindow, box: WarningBox): Promise<number>
  /** Resolves to the chosen path, or null when the dialog was cancelled. */
  chooseFile(dialog: OpenFileDialog, owner: AppWindow | null): Promise<string | null>
  chooseSavePath(dialog: SaveFileDialog, owner: AppWindow | null): Promise<string | null>
  /** Opens a folder in the system's file browser; resolves to a failure text, empty when all went well. */
  openFolder(folder: string): Promise<string>
}

export interface SchemeResponse {
  status: number
  headers: Record<string, string>
  body: Uint8Array | string
}

export interface WarningBox {
  title: string
  message: string
  detail?: string
  buttons: string[]
  default: number
  cancel: number
}

export interface OpenFileDialog {
  title: string
  filter: { name: string; extensions: string[] }
  startFolder?: string
}

export interface SaveFileDialog {
  title?: string
  defaultPath: string
  filter: { name: string; extensions: string[] }
}

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

export interface WindowOptions {
  title: string
  width: number
  height: number
  icon: string
  backgroundColor: string
  /** Never shown; for smoke and acceptance runs. */
  headless: boolean
  /** False keeps the timers of a hidden page at full rate. */
  backgroundThrottling: boolean
  scaleFactor?: number
  /** Also opens a debugging port for tools; its number stands in `window/DevToolsActivePort` of the user-data folder. */
  developerTools: boolean
  /** Largest script heap of a page, in megabytes, and the most page processes at once. */
  pageHeapMegabytes: number
  pageProcesses: number
  /** The built page: every request of the window is answered from this folder. */
  pageFolder: string
  page: string
  bridge: BridgeSurface
}

/** What the page finds as `api`, and who answers it. */
export interface BridgeSurface {
  flags: Record<string, boolean>
  /** Request methods by name; each calls `handle` with that name. */
  methods: readonly string[]
  /**
   * Names a question that is asked again and again, and whose record mostly repeats the one before: only what changed
   * crosses, and the page keeps its old objects. Null for all others.
   */
  repeats(method: string, args: unknown[]): string | null
  /** Members that hold request methods of their own; a method is named "<group>.<method>" in `handle`. */
  groups: Record<string, readonly string[]>
  /** Subscription operations by the name under which `push` reaches their listeners. */
  subscriptions: readonly string[]
  handle(method: string, args: unknown[], sender: Sender): unknown
}

export interface Sender {
  /** URL of the frame that sent the request; null when it is not known. */
  url: string | null
  /** Names this load of the page; a reload gets another one. */
  pageId: string
  window: AppWindow
}

export interface WindowEvents {
  minimize: []
  restore: []
  show: []
  /** Lost: the operator has not closed it, its browser died or never came. */
  closed: [isLost: boolean]
}

export interface AppWindow {
  readonly destroyed: boolean
  /** Address of the page that the window shows; what `Sender.url` equals for the system's own page. */
  readonly pageUrl: string
  /** Settles when the page has loaded, or with why it did not. A window without a browser closes by itself then. */
  readonly loaded: Promise<void>
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void
  /** Reaches the page's listeners; nobody once the window is destroyed. */
  push(subscription: string, payload: unknown): void
  /** Runs text as the body of an asynchronous function in the page; an absent result is undefined. */
  run(body: string): Promise<unknown>
  /** Uncaught errors, failed loads and console errors of the page, as they come. */
  onPageError(listener: (text: string) => void): void
  isMaximized(): Promise<boolean>
  /** Where the window is now, maximized or not. */
  bounds(): Promise<Rectangle>
  setBounds(bounds: Rectangle): Promise<void>
  maximize(): Promise<void>
  /** Also leaves the full screen. */
  unmaximize(): Promise<void>
  /** The screen without its task bar, of the display that best matches the window. */
  workArea(): Promise<Rectangle>
  close(): void
}
