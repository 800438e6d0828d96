import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import type { Socket } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import type {
  DesktopShell,
  GpuInfo,
  RequestHeaderHook,
  ResponseHeaderHook,
  ShellEvents,
  ShellStart,
  ShellWindow,
  UpdateService,
  WindowOptions,
} from '../desktop-shell'
import { Emitter } from '../emitter'
import { type InstanceLock, takeInstanceLock } from '../instance-lock'
import { closeDialogs, systemDialogs } from '../system/dialogs'
import { openExternal, openFolder, revealFile } from '../system/file-manager'
import { registerLinkScheme } from '../system/link-scheme'
import { appWindowArguments } from './app-window-arguments'
import { bridgeSourceName, ChromiumWindow } from './chromium-window'
import { type DevToolsEvent, DevToolsPipe } from './devtools-pipe'
import { findBrowser } from './find-browser'
import { createOutsideAnswers } from './outside-answers'
import { type PageServer, pageOrigin, startPageServer } from './page-server'
import { placeProfile } from './place-profile'
import { quietProfile } from './quiet-profile'
import { removeLeftSockets } from './remove-left-sockets'
import { unlockProfile } from './unlock-profile'

const darkPage = (title: string) =>
  `data:text/html,<title>${title}</title><body style="background:%230d1210">`

function dataRoot(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env
  if (process.platform === 'win32') return APPDATA || join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return XDG_CONFIG_HOME || join(homedir(), '.config')
}

export interface ChromiumShellOptions {
  /** The built bridge script; it finds its address in `launcherBridge`. */
  bridgeScriptPath: string
  updater: UpdateService
  /** The command that starts this program, as the system's link handler. */
  startCommand: string[]
  /** The picture by which the system's desktop knows this program. */
  iconPath: string
}

function deferred() {
  let resolve = () => {}
  const promise = new Promise<void>(fulfil => {
    resolve = fulfil
  })
  return { promise, resolve }
}

/**
 * Data that the page made has its origin, and would take its place, bridge and all; once released,
 * it leaves an error page. The host is not asked about such addresses.
 */
const keepsPage = `globalThis.navigation?.addEventListener('navigate', event => {
    if (event.destination.url.startsWith('blob:') && event.downloadRequest === null) event.preventDefault()
  })`

/** A page stands still while its window is made, and would do so for good as that is closed at once here. */
const opensApart = `window.open = (open => address => open(address, '_blank', 'noopener'))(window.open)`

/** By itself, an exit waits for all file calls, and on a disk that is gone they never end. */
function endForGood() {
  process.on('exit', () => process.kill(process.pid, 'SIGKILL'))
  process.exit()
}

/** The desktop shell over an installed Chromium, Chrome or Edge in app mode. */
export class ChromiumShell extends Emitter<ShellEvents> implements DesktopShell {
  readonly updater: UpdateService
  readonly chooseFolder = systemDialogs.chooseFolder
  readonly chooseFiles = systemDialogs.chooseFiles
  readonly chooseSavePath = systemDialogs.chooseSavePath
  readonly openFolder = openFolder
  readonly revealFile = revealFile
  readonly openExternal = openExternal

  #name = ''
  #lock: InstanceLock | undefined
  #schemes = new Map<string, (request: Request) => Promise<Response>>()
  #requestHeaders: RequestHeaderHook[] = []
  #responseHeaders: ResponseHeaderHook[] = []
  #start: ShellStart | undefined
  #server: PageServer | undefined
  #browser: ChildProcess | undefined
  #pipe: DevToolsPipe | undefined
  #window: ChromiumWindow | undefined
  #browserEnd: Promise<unknown> | undefined
  #quitting: Promise<void> | undefined
  /** Only a page that is drawn can tell of the display and the graphics card. */
  #firstPaint = deferred()

  constructor(private readonly options: ChromiumShellOptions) {
    super()
    this.updater = options.updater
  }

  setApplicationName(name: string): void {
    this.#name = name
  }

  userDataFolder(): string {
    if (!this.#name) throw new Error('The application has no name yet.')
    return join(dataRoot(), this.#name)
  }

  async takeInstanceLock(argv: string[]): Promise<boolean> {
    this.#lock = await takeInstanceLock(this.userDataFolder(), argv, given =>
      this.emit('secondInstance', given),
    )
    return this.#lock !== undefined
  }

  registerScheme(name: string): void {
    this.#schemes.set(name, async () => new Response(null, { status: 404 }))
  }

  handleScheme(name: string, handler: (request: Request) => Promise<Response>): void {
    if (!this.#schemes.has(name)) throw new Error(`The scheme ${name} was never declared.`)
    this.#schemes.set(name, handler)
  }

  registerLinkScheme(scheme: string): Promise<void> {
    return registerLinkScheme(scheme, this.#name, this.options.startCommand, this.options.iconPath)
  }

  addRequestHeaders(hook: RequestHeaderHook): void {
    this.#requestHeaders.push(hook)
  }

  addResponseHeaders(hook: ResponseHeaderHook): void {
    this.#responseHeaders.push(hook)
  }

  async start(start: ShellStart): Promise<void> {
    this.#start = start
    this.#server = await startPageServer({
      page: start.page,
      schemes: this.#schemes,
      outsideOrigins: start.outsideOrigins,
      outsideAnswers: createOutsideAnswers(
        join(this.userDataFolder(), 'kept-answers'),
        this.#responseHeaders,
      ),
      onRequest: start.onRequest,
    })
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => {
        console.log(`[app] asked to end by ${signal}`)
        if (signal !== 'SIGINT') this.emit('sessionEnd')
        this.quit()
      })
    }
  }

  async createWindow(options: WindowOptions): Promise<ShellWindow> {
    const start = this.#start
    const server = this.#server
    if (!start || !server) throw new Error('The shell has not started.')
    const pageScript = this.#pageScript(start, server)
    // On macOS a new window may be asked for while the last one's browser still ends.
    await this.#browserEnd
    const browserPath = findBrowser()
    const profile = await placeProfile(browserPath, this.userDataFolder())
    // On a full disk the window still opens, and says what is wrong there.
    await quietProfile(profile).catch(error => console.warn('[window] its profile:', error))
    await unlockProfile(profile).catch(error => console.warn('[window] its lock:', error))
    if (this.#quitting) throw new Error('The launcher is ending.')
    const pipe = this.#launchBrowser(browserPath, profile, options, start, server)
    const created = new Promise<ChromiumWindow>((resolve, reject) => {
      this.#onPage = (targetId, sessionId) => {
        const window = new ChromiumWindow({
          pipe,
          server,
          targetId,
          sessionId,
          options,
          pageScript,
          bridgeScriptPath: this.options.bridgeScriptPath,
          responseHeaders: this.#responseHeaders,
          requestHeaders: this.#requestHeaders,
          openExternal,
        })
        this.#window = window
        window.on('readyToShow', this.#firstPaint.resolve)
        resolve(window)
      }
      const browser = this.#browser!
      let words = ''
      const errors = browser.stderr as Socket
      errors.setEncoding('utf8').on('data', text => {
        words = `${words}${text}`.slice(-1500)
      })
      // A program that the browser leaves behind may hold it open.
      errors.unref()
      browser.once('error', reject)
      browser.once('exit', async code => {
        // Where a script starts the browser, its last words may arrive after its end.
        await Promise.race([once(browser, 'close'), wait(10_000, undefined, { ref: false })])
        const ended = `The browser ended before its window opened (exit ${code}).`
        reject(new Error(`${ended}\n\n${words}`.trim()))
      })
    })
    // Both fail only when the browser ends, which the window's promise tells better.
    pipe.send('Target.setDiscoverTargets', { discover: true }).catch(() => {})
    pipe
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
      })
      .catch(() => {})
    const window = await created
    // Listeners are attached first, so that no event of the load is missed.
    setImmediate(() => {
      window.load().catch(error => window.emit('loadFailed', '0', error.message, pageOrigin))
    })
    return window
  }

  #pageScript(start: ShellStart, server: PageServer): string {
    const bridge = JSON.stringify({ address: server.bridgeAddress, platform: process.platform })
    return `(() => {
  if (window !== window.top || location.origin !== ${JSON.stringify(pageOrigin)}) return
  ${keepsPage};
  ${opensApart};
  ${start.buildConfigScript};
  const launcherBridge = ${bridge};
  ${readFileSync(this.options.bridgeScriptPath, 'utf8')}
})()
//# sourceURL=${bridgeSourceName}`
  }

  #onPage: ((targetId: string, sessionId: string) => void) | undefined

  #launchBrowser(
    path: string,
    profile: string,
    options: WindowOptions,
    { debugPort, outsideOrigins }: ShellStart,
    { fd }: PageServer,
  ): DevToolsPipe {
    const { title, width, height } = options
    // Otherwise it warns of each picture from a server on this machine, which has no certificate.
    const hasPlainServer = outsideOrigins.some(origin => origin.startsWith('http:'))
    const without = hasPlainServer ? ['AutoupgradeMixedContent'] : []
    const args = [
      '--remote-debugging-pipe',
      `--class=${this.#name}`,
      ...appWindowArguments({ page: darkPage(title), profile, width, height, without }),
    ]
    if (options.background) args.push('--window-position=-32000,0')
    if (debugPort !== undefined) args.push(`--remote-debugging-port=${debugPort}`)
    args.push(...(process.env.TESKGOLF_BROWSER_ARGS?.split(' ').filter(Boolean) ?? []))

    const browser = spawn(path, args, {
      // The page trusts whoever answers it. Should the host die, nobody else gets the port while the page lives.
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe', fd && fd > 0 ? fd : 'ignore'],
      // On Linux the window has the look of GTK before that of the browser, light by default.
      env: { ...process.env, GTK_THEME: 'Adwaita:dark' },
    })
    this.#browser = browser
    browser.on('error', error => console.error('[window] the browser could not start:', error))
    this.#browserEnd = new Promise(resolve => {
      browser.on('exit', (code, signal) => {
        this.#browserEnded(code, signal)
        resolve(removeLeftSockets(profile))
      })
      browser.on('error', resolve)
    })
    const pipe = new DevToolsPipe(
      browser.stdio[3] as Writable,
      browser.stdio[4] as Readable,
      event => this.#receive(event),
    )
    this.#pipe = pipe
    return pipe
  }

  #receive(event: DevToolsEvent): void {
    const { method, params } = event
    if (method === 'Target.attachedToTarget') {
      const { sessionId, targetInfo } = params as {
        sessionId: string
        targetInfo: { targetId: string; type: string; url: string }
      }
      if (targetInfo.url.startsWith('devtools:')) {
        if (this.#window?.hasDeveloperTools === false) this.#closeTarget(targetInfo.targetId)
        return
      }
      if (targetInfo.type !== 'page') return
      if (!this.#window && this.#onPage) {
        if (targetInfo.url.startsWith('chrome')) return
        this.#onPage(targetInfo.targetId, sessionId)
        this.#onPage = undefined
      } else if (targetInfo.targetId !== this.#window?.targetId) {
        // The launcher has one window; what a page opens goes to the system's browser.
        this.#closeTarget(targetInfo.targetId)
      }
    } else if (method === 'Target.targetCreated') {
      const { type, url, openerId } = params.targetInfo as {
        type: string
        url: string
        openerId?: string
      }
      // Of windows with an opener the page itself tells; a middle click makes one without.
      if (type === 'page' && !openerId) this.#window?.openOutside(url)
    } else if (method === 'Target.targetDestroyed') {
      if (params.targetId === this.#window?.targetId) this.#windowClosed()
    } else if (event.sessionId === this.#window?.sessionId) {
      this.#window?.receive(event)
    }
  }

  #closeTarget(targetId: string): void {
    this.#pipe?.send('Target.closeTarget', { targetId }).catch(() => {})
  }

  #windowClosed(): void {
    const window = this.#window
    if (!window) return
    this.#window = undefined
    window.gone()
    closeDialogs()
    // The browser serves one window: the next one starts it anew.
    this.#pipe?.send('Browser.close').catch(() => {})
    if (!this.#quitting) this.emit('allWindowsClosed')
  }

  #browserEnded(code: number | null, signal: string | null): void {
    if (code !== 0 && !this.#quitting) {
      const reason = signal === null ? 'abnormal-exit' : signal === 'SIGKILL' ? 'killed' : 'crashed'
      this.emit('childProcessGone', 'browser', reason, code ?? -1, undefined)
      // The player hasn't closed the window: an update on its first start has failed with it.
      process.exitCode = 1
    }
    this.#windowClosed()
  }

  windows(): ShellWindow[] {
    return this.#window ? [this.#window] : []
  }

  async gpuFeatureStatus(): Promise<Record<string, string>> {
    return (await this.#systemInfo()).gpu.featureStatus ?? {}
  }

  async gpuInfo(): Promise<GpuInfo> {
    await this.#firstPaint.promise
    const { gpu } = await this.#systemInfo()
    const glRenderer = gpu.auxAttributes?.glRenderer
    return {
      devices: gpu.devices.map((device, index) => ({
        active: index === 0,
        vendorId: device.vendorId,
        deviceId: device.deviceId,
        ...(device.driverVersion ? { driverVersion: device.driverVersion } : {}),
      })),
      ...(glRenderer ? { glRenderer } : {}),
    }
  }

  #systemInfo() {
    if (!this.#pipe) throw new Error('The browser is not running.')
    return this.#pipe.send<{
      gpu: {
        devices: { vendorId: number; deviceId: number; driverVersion?: string }[]
        featureStatus?: Record<string, string>
        auxAttributes?: { glRenderer?: string }
      }
    }>('SystemInfo.getInfo')
  }

  async displaySize(): Promise<{ width: number; height: number } | null> {
    await this.#firstPaint.promise
    return this.#window?.screenSize() ?? null
  }

  displayBackend(): string | undefined {
    return /--ozone-platform=(\S+)/.exec(process.env.TESKGOLF_BROWSER_ARGS ?? '')?.[1]
  }

  quit(): Promise<void> {
    // A job that does not notice its end must not keep a windowless process alive.
    if (!this.#quitting) setTimeout(endForGood, 30_000).unref()
    this.#quitting ??= this.#end()
    return this.#quitting
  }

  async #end(): Promise<void> {
    this.#lock?.end()
    this.emit('beforeQuit')
    this.emit('willQuit')
    const browser = this.#browser
    const started = browser?.pid !== undefined
    if (started && browser.exitCode === null && browser.signalCode === null) {
      const ended = new Promise(resolve => browser.once('exit', resolve))
      this.#pipe?.send('Browser.close').catch(() => {})
      const impatient = setTimeout(() => browser.kill('SIGKILL'), 5000)
      await ended
      clearTimeout(impatient)
    }
    await this.#browserEnd
    await this.#server?.close()
    await this.#lock?.release()
  }
}
