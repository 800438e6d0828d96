import { isDeepStrictEqual } from 'node:util'
import { withoutQueries } from '../../../bridge/without-queries'
import type {
  RequestHeaderHook,
  ResponseHeaderHook,
  ShellWindow,
  WindowEvents,
  WindowOptions,
} from '../desktop-shell'
import { Emitter } from '../emitter'
import type { DevToolsEvent, DevToolsPipe } from './devtools-pipe'
import { keyHeader, outsidePath, ownPath, type PageServer, pageOrigin } from './page-server'

export interface WindowSetup {
  pipe: DevToolsPipe
  server: PageServer
  targetId: string
  sessionId: string
  options: WindowOptions
  /** Runs before the page's own code, in its fixed origin. */
  pageScript: string
  bridgeScriptPath: string
  requestHeaders: RequestHeaderHook[]
  responseHeaders: ResponseHeaderHook[]
  openExternal(url: string): void
}

/** The name that the bridge script has in the page's error messages. */
export const bridgeSourceName = 'launcher-bridge.js'

type Header = { name: string; value: string }
type WindowPlace = {
  windowId: number
  bounds: { left: number; top: number; width: number; height: number; windowState?: string }
}
type ConsoleLevel = WindowEvents['console'][0]

/**
 * Given to the launcher's own pages without a question. What isn't listed is refused: in this
 * window the browser's questions would come from nowhere.
 */
const permissions = ['geolocation', 'clipboardSanitizedWrite']

/** How long the page may take to answer before it counts as unresponsive. */
const answerTime = 30_000

/** The browser window that shows the launcher's page. */
export class ChromiumWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly targetId: string
  readonly sessionId: string
  #pipe: DevToolsPipe
  #mainFrame = ''
  #painted = false
  #forgotten = false
  #watch: NodeJS.Timeout | undefined
  #tellClosing: ((hasClosed: boolean) => void) | undefined

  constructor(private readonly setup: WindowSetup) {
    super()
    this.targetId = setup.targetId
    this.sessionId = setup.sessionId
    this.#pipe = setup.pipe
  }

  get hasDeveloperTools(): boolean {
    return this.setup.options.developerTools
  }

  #call<T = Record<string, unknown>>(method: string, params: Record<string, unknown> = {}) {
    return this.#pipe.send<T>(method, params, this.sessionId)
  }

  async load(): Promise<void> {
    const { frameTree } = await this.#call<{ frameTree: { frame: { id: string } } }>(
      'Page.getFrameTree',
    )
    this.#mainFrame = frameTree.frame.id
    const tunnels = this.setup.requestHeaders.map(({ host }) => ({ urlPattern: `*://${host}/*` }))
    const rewritten = this.setup.responseHeaders.map(({ pathIncludes }) => ({
      urlPattern: `*${pathIncludes}*`,
    }))
    await Promise.all([
      this.#pipe.send('Browser.grantPermissions', { origin: pageOrigin, permissions }),
      this.#call('Page.enable'),
      this.#call('Page.setLifecycleEventsEnabled', { enabled: true }),
      this.#call('Runtime.enable'),
      this.#call('Log.enable'),
      this.#call('Inspector.enable'),
      // The launcher needs none, and other players' pictures may have left some to an earlier version.
      this.#call('Network.clearBrowserCookies'),
      this.#call('Fetch.enable', {
        patterns: [
          { urlPattern: 'https://*.localhost/*' },
          { urlPattern: '*', resourceType: 'Document' },
          ...tunnels,
          ...rewritten,
        ],
      }),
      this.#call('Page.addScriptToEvaluateOnNewDocument', { source: this.setup.pageScript }),
      this.#keepOnScreen().catch(error => console.warn('[window] its place:', error)),
    ])
    const { errorText } = await this.#call<{ errorText?: string }>('Page.navigate', {
      url: `${pageOrigin}/`,
    })
    if (errorText) this.emit('loadFailed', errorText, 'The page did not load', `${pageOrigin}/`)
    this.#watch = setInterval(() => this.#checkAnswer(), answerTime)
    this.#watch.unref()
  }

  async #checkAnswer(): Promise<void> {
    const timer = setTimeout(() => this.emit('unresponsive'), answerTime - 1000)
    timer.unref()
    await this.#call('Runtime.evaluate', { expression: '1' }).catch(() => {})
    clearTimeout(timer)
  }

  receive({ method, params }: DevToolsEvent): void {
    switch (method) {
      case 'Fetch.requestPaused':
        this.#passRequest(params as never).catch(() => {})
        break
      case 'Page.lifecycleEvent':
        if (params.name === 'firstPaint' && params.frameId === this.#mainFrame && !this.#painted) {
          this.#painted = true
          this.emit('readyToShow')
        }
        break
      case 'Page.loadEventFired':
        this.#forgetEmptyPage().catch(() => {})
        this.emit('loaded')
        break
      case 'Page.javascriptDialogClosed':
        if (!params.result) this.#tellClosing?.(false)
        break
      case 'Page.windowOpen':
        this.openOutside(String(params.url))
        break
      case 'Inspector.targetCrashed':
        this.emit('pageGone', 'crashed', 0)
        break
      case 'Runtime.consoleAPICalled':
        this.#console(params as never)
        break
      case 'Runtime.exceptionThrown': {
        const { exceptionDetails: thrown } = params as {
          exceptionDetails: {
            text: string
            url?: string
            lineNumber: number
            exception?: { description?: string }
          }
        }
        const text = thrown.exception?.description ?? thrown.text
        if (thrown.url === bridgeSourceName) {
          this.emit('bridgeFailed', this.setup.bridgeScriptPath, text)
        } else this.#reportConsole('error', text, thrown.url ?? '', thrown.lineNumber + 1)
        break
      }
      case 'Log.entryAdded': {
        const { entry } = params as {
          entry: { level: string; text: string; url?: string; lineNumber?: number }
        }
        if (entry.level === 'error' || entry.level === 'warning') {
          this.#reportConsole(
            entry.level,
            entry.text,
            entry.url ?? '',
            (entry.lineNumber ?? -1) + 1,
          )
        }
        break
      }
    }
  }

  /** The window starts with an empty page, and a mouse's back button would return there. */
  async #forgetEmptyPage(): Promise<void> {
    if (this.#forgotten) return
    const { currentIndex, entries } = await this.#call<{
      currentIndex: number
      entries: { url: string }[]
    }>('Page.getNavigationHistory')
    if (!entries[currentIndex]?.url.startsWith(pageOrigin)) return
    await this.#call('Page.resetNavigationHistory')
    this.#forgotten = true
  }

  /** Gives an address that the page leads to, to the system's browser. */
  openOutside(url: string): void {
    // Nothing outside this window can load the launcher's own addresses.
    if (!url.startsWith(`${pageOrigin}/`)) this.setup.openExternal(url)
  }

  #reportConsole(level: ConsoleLevel, message: string, source: string, line: number): void {
    // This goes to the log, and the browser names the whole address of whatever fails: of signed
    // pictures, and of the bridge with its key.
    this.emit('console', level, withoutQueries(message), withoutQueries(source), line)
  }

  #console(call: {
    type: string
    args: { value?: unknown; description?: string }[]
    stackTrace?: { callFrames: { url: string; lineNumber: number }[] }
  }): void {
    const type = call.type === 'assert' ? 'error' : call.type
    const level = type === 'error' || type === 'warning' ? type : 'info'
    const message = call.args
      .map(arg => (arg.value === undefined ? (arg.description ?? 'undefined') : String(arg.value)))
      .join(' ')
    const at = call.stackTrace?.callFrames[0]
    this.#reportConsole(level, message, at?.url ?? '', (at?.lineNumber ?? -1) + 1)
  }

  /** Sends the page's own addresses to the host, and keeps the page where it is. */
  async #passRequest(paused: {
    requestId: string
    frameId: string
    resourceType: string
    request: { url: string; method: string; headers: Record<string, string> }
  }): Promise<void> {
    const { requestId, request } = paused
    const url = new URL(request.url)
    const leaves =
      paused.resourceType === 'Document' &&
      paused.frameId === this.#mainFrame &&
      url.origin !== pageOrigin
    if (leaves) {
      this.openOutside(request.url)
      await this.#call('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return
    }
    const headers: Header[] = Object.entries(request.headers).map(([name, value]) => ({
      name,
      value,
    }))
    if (url.protocol === 'https:' && url.hostname.endsWith('.localhost') && url.port === '') {
      await this.#sendToHost(requestId, ownPath(url), headers)
      return
    }
    const added = this.setup.requestHeaders.find(({ host }) => host === url.host)
    for (const [name, value] of Object.entries(added?.headers ?? {})) headers.push({ name, value })
    const rewritten = this.setup.responseHeaders.some(hook =>
      url.pathname.includes(hook.pathIncludes),
    )
    if (rewritten && request.method === 'GET') {
      await this.#sendToHost(requestId, outsidePath + encodeURIComponent(request.url), headers)
      return
    }
    await this.#call('Fetch.continueRequest', added ? { requestId, headers } : { requestId })
  }

  /** The browser keeps answers by the path given here, so each address needs its own. */
  async #sendToHost(requestId: string, path: string, headers: Header[]): Promise<void> {
    const { port, key, root } = this.setup.server
    await this.#call('Fetch.continueRequest', {
      requestId,
      url: `http://127.0.0.1:${port}${root}${path}`,
      headers: [...headers, { name: keyHeader, value: key }],
    })
  }

  #place(): Promise<WindowPlace> {
    return this.#pipe.send('Browser.getWindowForTarget', { targetId: this.targetId })
  }

  /** The browser opens the window where the last one was, in its full size, even if that is beyond the screen. */
  async #keepOnScreen(): Promise<void> {
    if (this.setup.options.background) return
    const { windowId, bounds } = await this.#place()
    // Some desktops have maximized it already.
    if (bounds.windowState !== 'normal') return
    const { result } = await this.#call<{ result: { value: [number, number, number, number] } }>(
      'Runtime.evaluate',
      {
        expression: '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]',
        returnByValue: true,
      },
    )
    const [screenLeft, screenTop, screenWidth, screenHeight] = result.value
    if (!screenWidth || !screenHeight) return
    const width = Math.min(bounds.width, screenWidth)
    const height = Math.min(bounds.height, screenHeight)
    const left = Math.max(screenLeft, Math.min(bounds.left, screenLeft + screenWidth - width))
    const top = Math.max(screenTop, Math.min(bounds.top, screenTop + screenHeight - height))
    const onScreen = { left, top, width, height }
    if (isDeepStrictEqual({ ...bounds, ...onScreen }, bounds)) return
    await this.#pipe.send('Browser.setWindowBounds', { windowId, bounds: onScreen })
  }

  async #restore(): Promise<void> {
    const { windowId, bounds } = await this.#place()
    // Any other window, a maximised one too, stays as it is.
    if (bounds.windowState !== 'minimized') return
    const restored = { windowState: 'normal' }
    await this.#pipe.send('Browser.setWindowBounds', { windowId, bounds: restored })
  }

  async show(): Promise<void> {
    // The window is dark and empty until the page has painted, never hidden: a
    // browser draws nothing in a window that isn't there.
    if (!this.setup.options.background) await this.#call('Page.bringToFront')
  }

  async focus(): Promise<void> {
    await this.#restore()
    await this.#pipe.send('Target.activateTarget', { targetId: this.targetId })
    await this.#call('Page.bringToFront')
  }

  send(event: string, payload: unknown): void {
    this.setup.server.sendToAll(event, payload)
  }

  close(): Promise<boolean> {
    return new Promise(resolve => {
      this.#tellClosing = resolve
      this.#call('Page.close').catch(() => resolve(true))
    })
  }

  gone(): void {
    clearInterval(this.#watch)
    this.#tellClosing?.(true)
    this.emit('closed')
  }

  async screenSize(): Promise<{ width: number; height: number } | null> {
    const { result } = await this.#call<{ result: { value?: [number, number] } }>(
      'Runtime.evaluate',
      {
        expression: '[screen.width * devicePixelRatio, screen.height * devicePixelRatio]',
        returnByValue: true,
      },
    )
    const [width, height] = result.value ?? []
    return width && height ? { width: Math.round(width), height: Math.round(height) } : null
  }
}
