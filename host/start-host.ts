import { join } from 'node:path'
import type { HostBuildConfig } from '../bridge/build-config'
import { buildConfigScript } from '../bridge/build-config'
import { createAppUpdater } from './app/app-updater'
import { createCourseLinks } from './app/course-links'
import { initCrashReporting } from './app/crash-reporting'
import { apiTunnelHeaderHook, installTerrainCacheHeaderHook } from './app/header-hooks'
import { startLogShipping } from './app/log-shipping'
import { createMainWindowOwner, type MainWindow } from './app/main-window'
import { sweepOldFiles } from './files/sweep-old-files'
import { sweepUnfinishedWrites } from './files/sweep-unfinished-writes'
import { createHandlers } from './handlers'
import type { HostContext } from './host-context'
import { apiAddress } from './network/api-address'
import { registerOperations } from './register-operations'
import type { DesktopShell, ShellStart } from './shell/desktop-shell'
import { type AppIdentity, readAppIdentity } from './state/app-identity'
import { createHostJobs } from './state/host-jobs'
import { createSettingsStore } from './state/settings'
import { unheardJobNotes } from './state/unheard-jobs'
import { collectDeviceInfo } from './telemetry/device-info'
import { startTelemetry } from './telemetry/telemetry'
import { sweepStaleTerrainTempDirs } from './terrain/temp-dirs'

export interface HostStart {
  shell: DesktopShell
  buildConfig: HostBuildConfig
  packaged: boolean
  version: string
  resourcesFolder: string
  page: ShellStart['page']
  argv: string[]
}

/** Starts the program; false when another instance runs and has been handed the command line. */
export async function startHost(start: HostStart): Promise<boolean> {
  const { shell, buildConfig } = start
  const { releaseChannel } = buildConfig
  const identity = readAppIdentity({
    packaged: start.packaged,
    version: start.version,
    releaseChannel,
    environment: process.env,
  })
  shell.setApplicationName(identity.name)
  if (!(await shell.takeInstanceLock(start.argv))) return false
  const debugPort = readDebugPort(identity, process.env)
  const setCrashReportUser = await initCrashReporting(buildConfig, identity, shell)
  const log = startLogShipping(buildConfig, {
    appVersion: identity.version,
    channel: identity.packaged ? releaseChannel : 'local',
  })
  process.on('unhandledRejection', reason =>
    console.error('[main] unhandled promise rejection:', reason),
  )
  try {
    // Around a packaged program it may be anybody's, and names programs to run.
    if (!start.packaged) process.loadEnvFile()
  } catch {
    // Most working directories have no .env.
  }

  const userDataFolder = shell.userDataFolder()
  const ending = new AbortController()
  const jobNotes = unheardJobNotes(userDataFolder)
  const host: HostContext = {
    identity,
    buildConfig,
    userDataFolder,
    resourcesFolder: start.resourcesFolder,
    settings: createSettingsStore({
      userDataFolder,
      defaultFeedUrl: process.env.GAME_FEED_URL || buildConfig.gameFeedUrl,
      retiredFeedUrl: buildConfig.retiredGameFeedUrl,
    }),
    jobs: createHostJobs(jobs => {
      host.sendToEveryWindow('hostJobs', jobs)
      // Nobody hears of what ends with the launcher.
      if (!ending.signal.aborted) jobNotes.write(jobs)
    }, jobNotes.read()),
    ending: ending.signal,
    shell,
    sendToEveryWindow(event, payload) {
      for (const window of shell.windows()) window.send(event, payload)
    },
  }
  shell.registerScheme('swing-clip')
  shell.registerScheme('pack-tile')

  const links = createCourseLinks(link => host.sendToEveryWindow('openLink', link))
  // Named development builds would take the links away from the launcher that people use.
  if (!identity.agentName) {
    shell
      .registerLinkScheme('teskgolf')
      .catch(error => console.warn('[open-link] could not register the link scheme:', error))
  }
  links.deliverFromArguments(start.argv)
  let mainWindow: MainWindow | undefined
  const focusMainWindow = () =>
    mainWindow
      ?.focusMainWindow()
      .catch(error => console.error('[window] could not be focused:', error))
  shell.on('openUrl', url => {
    links.deliverCourseLink(url)
    focusMainWindow()
  })
  // Both may come before the window does: the link is then held for it.
  shell.on('secondInstance', argv => {
    links.deliverFromArguments(argv)
    focusMainWindow()
  })

  const startedAt = new Date(performance.timeOrigin).toISOString()
  const telemetry = startTelemetry({
    userDataFolder,
    apiBaseUrl: buildConfig.apiBaseUrl,
    collectDeviceInfo: () =>
      collectDeviceInfo(shell, { version: identity.version, releaseChannel, startedAt }),
  })
  setCrashReportUser(telemetry.installId)
  log.setSession(telemetry.installId, telemetry.sessionId)
  shell.on('sessionEnd', telemetry.endSession)
  shell.on('beforeQuit', () => {
    log.flushShippedLog()
    host.jobs.abortAllJobs()
    ending.abort()
    telemetry.endSession()
  })

  // It times some of the handlers.
  const handlers = createHandlers(telemetry.wrapHandler)
  const updater = createAppUpdater(host)
  telemetry.register(handlers.table)
  updater.register(handlers.table)
  registerOperations(handlers.table, host)
  handlers.table.handle('takeOpenLink', links.takeOpenLink)

  apiTunnelHeaderHook(shell, buildConfig.apiBaseUrl)
  installTerrainCacheHeaderHook(shell)
  shell.on('childProcessGone', (type, reason, exitCode, name) =>
    console.error(
      `[app] ${type} process GONE: ${reason} (exit ${exitCode})${name ? ` — ${name}` : ''}`,
    ),
  )
  await shell.start({
    page: start.page,
    outsideOrigins: outsideOrigins(buildConfig.apiBaseUrl, start.packaged),
    buildConfigScript: buildConfigScript(buildConfig),
    onRequest: handlers.call,
    ...(debugPort !== undefined && { debugPort }),
  })
  sweepTerrainLeftovers(userDataFolder)

  mainWindow = createMainWindowOwner(shell, {
    developerTools: !identity.packaged,
    background: debugPort !== undefined,
    onCreated(window) {
      window.on('readyToShow', () =>
        telemetry.queueTelemetryEvent({
          name: 'launcher.windowShown',
          value: Math.round(process.uptime() * 1000),
        }),
      )
      window.on('pageGone', () => shell.updater.notePageCrash())
    },
  })
  shell.on('allWindowsClosed', () => {
    host.jobs.abortAllJobs()
    if (process.platform !== 'darwin') shell.quit()
  })
  await mainWindow.createMainWindow()
  updater.startAppUpdater()
  shell.on('activate', () => {
    if (shell.windows().length === 0) focusMainWindow()
  })
  return true
}

/** Course pictures and map tiles come from many hosts; development servers run on this machine. */
function outsideOrigins(apiBaseUrl: string, packaged: boolean): string[] {
  const server = apiAddress(apiBaseUrl)
  return [
    'https:',
    ...(URL.canParse(server) ? [new URL(server).origin] : []),
    ...(packaged ? [] : ['http://127.0.0.1:*', 'http://localhost:*']),
  ]
}

/** Named development builds are driven by remote debugging; no other may open that port. */
function readDebugPort(
  { agentName }: AppIdentity,
  environment: Record<string, string | undefined>,
): number | undefined {
  const port = Number(environment.TESKGOLF_LAUNCHER_DEBUG_PORT?.trim() || Number.NaN)
  return agentName && Number.isInteger(port) && port > 0 && port < 65_536 ? port : undefined
}

function sweepTerrainLeftovers(userDataFolder: string): void {
  const week = 7 * 24 * 60 * 60 * 1000
  sweepStaleTerrainTempDirs(userDataFolder).then(swept => {
    if (swept > 0) console.log(`[startup] swept ${swept} stale terrain temp dir(s)`)
  })
  sweepUnfinishedWrites(join(userDataFolder, 'terrain-cache'))
  // Downloads that a killed launcher's programs left unfinished, some of them gigabytes; these
  // programs may write for a moment longer.
  const tiles = join(userDataFolder, 'terrain-tiles')
  sweepUnfinishedWrites(tiles)
  setTimeout(() => sweepUnfinishedWrites(tiles), 90_000).unref()
  sweepOldFiles(tiles, week).then(swept => {
    if (swept > 0) console.log(`[startup] swept ${swept} unused cached terrain tile(s)`)
  })
}
