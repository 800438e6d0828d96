import type { DesktopShell, ShellWindow } from '../shell/desktop-shell'
import { linuxSessionTags } from './linux-session-tags'

const paintTime = 20_000

export interface MainWindowOptions {
  developerTools: boolean
  /** For a window that is driven by remote debugging: off-screen, never focused. */
  background: boolean
  onCreated(window: ShellWindow): void
}

export interface MainWindow {
  createMainWindow(): Promise<ShellWindow>
  /** Shows and focuses the window; opens it when there is none. */
  focusMainWindow(): Promise<void>
}

export function createMainWindowOwner(shell: DesktopShell, options: MainWindowOptions): MainWindow {
  let opening: Promise<ShellWindow> | undefined

  async function open(): Promise<ShellWindow> {
    const window = await shell.createWindow({
      width: 1440,
      height: 900,
      title: 'Tesk Golf',
      developerTools: options.developerTools,
      background: options.background,
    })
    const watchdog = setTimeout(() => reportUnpainted(shell), paintTime)
    watchdog.unref()
    window.on('closed', () => clearTimeout(watchdog))
    window.on('readyToShow', () => {
      clearTimeout(watchdog)
      console.log('[window] ready-to-show — painted, showing')
      window.show().catch(error => console.error('[window] could not be shown:', error))
    })
    logPageLife(window)
    options.onCreated(window)
    return window
  }

  const createMainWindow = () => {
    // A link and a second start may ask for it at the same time.
    opening ??= open().finally(() => {
      opening = undefined
    })
    return opening
  }
  return {
    createMainWindow,
    async focusMainWindow() {
      const [window] = shell.windows()
      if (window) await window.focus()
      else await createMainWindow()
    },
  }
}

async function reportUnpainted(shell: DesktopShell): Promise<void> {
  const gpu = await shell.gpuFeatureStatus().catch(() => ({}))
  const details = JSON.stringify({ gpu, ...linuxSessionTags(shell.displayBackend()) })
  console.error(`[window] never ready to show after ${paintTime / 1000} s ${details}`)
}

function logPageLife(window: ShellWindow): void {
  window.on('loaded', () => console.log('[window] renderer loaded'))
  window.on('loadFailed', (code, description, url) =>
    console.error(`[window] load FAILED (${code} ${description}) ${url}`),
  )
  window.on('bridgeFailed', (path, error) =>
    console.error(`[window] the bridge script ${path} failed: ${error}`),
  )
  window.on('pageGone', (reason, exitCode) =>
    console.error(`[window] renderer GONE: ${reason} (exit ${exitCode})`),
  )
  window.on('closed', () => console.log('[window] closed'))
  window.on('unresponsive', () => console.error('[window] UNRESPONSIVE'))
  window.on('console', (level, message, source, line) => {
    if (level !== 'info') console.error(`[renderer:${level}] ${message} (${source}:${line})`)
    else if (message.startsWith('[draft] heap ')) console.log(`[renderer] ${message}`)
  })
}
