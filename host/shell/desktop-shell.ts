/**
 * What the host needs of the desktop it runs on. Only this folder knows windows,
 * dialogs and the browser that draws the page; the rest of the host is plain Node.
 */
export interface DesktopShell {
  /** Must come first: the other members work in the data folder of this name. */
  setApplicationName(name: string): void
  userDataFolder(): string
  /** False when another process of this name runs: that one is handed the command line. */
  takeInstanceLock(argv: string[]): Promise<boolean>

  /** Declares an own URL scheme; before `start`. */
  registerScheme(name: string): void
  /** Answers requests of a declared scheme. */
  handleScheme(name: string, handler: (request: Request) => Promise<Response>): void
  /** Makes this program the system's handler of links of the scheme. */
  registerLinkScheme(scheme: string): Promise<void>
  addRequestHeaders(hook: RequestHeaderHook): void
  addResponseHeaders(hook: ResponseHeaderHook): void

  start(options: ShellStart): Promise<void>
  createWindow(options: WindowOptions): Promise<ShellWindow>
  /** Open windows, oldest first. */
  windows(): ShellWindow[]

  chooseFolder(options: DialogOptions): Promise<string | null>
  chooseFiles(options: OpenFilesOptions): Promise<string[]>
  chooseSavePath(options: { title: string; defaultName: string }): Promise<string | null>
  /** Answers the system's error text, empty when the folder opened. */
  openFolder(path: string): Promise<string>
  /** Shows a file or folder selected in the file manager. */
  revealFile(path: string): Promise<void>
  /** Opens an address in the system's browser. */
  openExternal(url: string): Promise<void>

  gpuFeatureStatus(): Promise<Record<string, string>>
  /** May fail. */
  gpuInfo(): Promise<GpuInfo>
  /** The primary display in physical pixels. */
  displaySize(): Promise<{ width: number; height: number } | null>
  /** The page runtime's chosen display back-end, when one was given. */
  displayBackend(): string | undefined

  updater: UpdateService

  on<K extends keyof ShellEvents>(event: K, listener: (...args: ShellEvents[K]) => void): void
  /** Runs the quit listeners, closes the windows and lets the process end. */
  quit(): Promise<void>
}

export type RequestHeaderHook = {
  /** Hosts whose requests get the headers. */
  host: string
  headers: Record<string, string>
}

export type ResponseHeaderHook = {
  /** A part of the address's path. */
  pathIncludes: string
  rewrite(response: {
    url: string
    status: number
    headers: [string, string][]
  }): [string, string][]
}

export interface ShellStart {
  /** The page's files, or the address of a development server. */
  page: { folder: string } | { devServer: string }
  /** Where pages may load from, besides the launcher: schemes and origins. */
  outsideOrigins: string[]
  /** Placed before the page's own code, in its fixed origin only. */
  buildConfigScript: string
  onRequest(caller: PagePort, name: string, args: unknown[]): Promise<unknown>
  debugPort?: number
}

/** One loaded page. */
export interface PagePort {
  send(event: string, payload: unknown): void
  readonly isGone: boolean
}

export interface WindowOptions {
  width: number
  height: number
  title: string
  /** Off-screen and never focused, for driving it by remote debugging. */
  background?: boolean
  developerTools: boolean
}

export interface WindowEvents {
  readyToShow: []
  loaded: []
  loadFailed: [code: string, description: string, url: string]
  bridgeFailed: [scriptPath: string, error: string]
  pageGone: [reason: string, exitCode: number]
  unresponsive: []
  console: [level: 'error' | 'warning' | 'info', message: string, source: string, line: number]
  closed: []
}

export interface ShellWindow {
  on<K extends keyof WindowEvents>(event: K, listener: (...args: WindowEvents[K]) => void): void
  show(): Promise<void>
  /** Restores, shows and focuses the window. */
  focus(): Promise<void>
  send(event: string, payload: unknown): void
  /** As the player does: its page may ask whether to stay. Answers whether it has closed. */
  close(): Promise<boolean>
}

export interface ShellEvents {
  /** Another process of this name was started and ended at once. */
  secondInstance: [argv: string[]]
  /** The system hands over a link (macOS). */
  openUrl: [url: string]
  activate: []
  allWindowsClosed: []
  beforeQuit: []
  willQuit: []
  /** The user's session ends, or the system shuts down. */
  sessionEnd: []
  childProcessGone: [type: string, reason: string, exitCode: number, name: string | undefined]
}

export interface DialogOptions {
  title: string
  message?: string
  startIn?: string
}

export interface OpenFilesOptions extends DialogOptions {
  several?: boolean
  filter: { name: string; extensions: string[] }
}

export interface GpuDevice {
  active?: boolean
  vendorId: number
  deviceId?: number
  driverVersion?: string
}

export interface GpuInfo {
  devices: GpuDevice[]
  glRenderer?: string
}

/** The system's way of replacing this program by a newer one. */
export interface UpdateService {
  checkForUpdates(): Promise<void>
  quitAndInstall(): Promise<void>
  /** This version's page works: if it is an update, it may stay. */
  notePage(): void
  /** An update on its first start gives way. */
  notePageCrash(): void
  autoDownload: boolean
  installOnQuit: boolean
  on<K extends keyof UpdateEvents>(event: K, listener: (...args: UpdateEvents[K]) => void): void
}

export interface UpdateEvents {
  error: [error: Error]
  checking: []
  available: [version: string]
  notAvailable: []
  progress: [percent: number]
  downloaded: [version: string]
}
