import type { HostBuildConfig } from '../bridge/build-config'
import { buildConfigScript } from '../bridge/build-config'
import { createHandlers } from './handlers'
import type { HostContext } from './host-context'
import { registerOperations } from './register-operations'
import type { DesktopShell, ShellStart } from './shell/desktop-shell'
import { readAppIdentity } from './state/app-identity'
import { createJobSlots } from './state/job-slots'
import { createSettingsStore } from './state/settings'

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
  const identity = readAppIdentity({
    packaged: start.packaged,
    version: start.version,
    releaseChannel: buildConfig.releaseChannel,
    environment: process.env,
  })
  shell.setApplicationName(identity.name)
  if (!(await shell.takeInstanceLock(start.argv))) return false
  process.on('unhandledRejection', reason =>
    console.error('[main] unhandled promise rejection:', reason),
  )

  const userDataFolder = shell.userDataFolder()
  const host: HostContext = {
    identity,
    buildConfig,
    userDataFolder,
    resourcesFolder: start.resourcesFolder,
    settings: createSettingsStore({
      userDataFolder,
      defaultFeedUrl: buildConfig.gameFeedUrl,
      retiredFeedUrl: buildConfig.retiredGameFeedUrl,
    }),
    jobs: createJobSlots(),
    shell,
    sendToEveryWindow(event, payload) {
      for (const window of shell.windows()) window.send(event, payload)
    },
  }
  shell.registerScheme({ name: 'swing-clip', crossOrigin: false })
  shell.registerScheme({ name: 'pack-tile', crossOrigin: true })
  const handlers = createHandlers()
  registerOperations(handlers.table, host)

  shell.on('allWindowsClosed', () => {
    host.jobs.abortAllJobs()
    if (process.platform !== 'darwin') shell.quit()
  })
  shell.on('beforeQuit', () => host.jobs.abortAllJobs())
  shell.on('secondInstance', () => shell.windows()[0]?.focus())

  await shell.start({
    page: start.page,
    buildConfigScript: buildConfigScript(buildConfig),
    onRequest: (caller, name, args) => handlers.call(caller, name, args),
  })
  const window = await shell.createWindow({
    width: 1440,
    height: 900,
    title: 'Tesk Golf',
    developerTools: !identity.packaged,
  })
  window.on('readyToShow', () => {
    console.log('[window] ready-to-show — painted, showing')
    window.show()
  })
  window.on('console', (level, message, source, line) => {
    if (level !== 'info') console.error(`[renderer:${level}] ${message} (${source}:${line})`)
    else if (message.startsWith('[draft] heap ')) console.log(`[renderer] ${message}`)
  })
  window.on('loadFailed', (code, description, url) =>
    console.error(`[window] load FAILED (${code} ${description}) ${url}`),
  )
  return true
}
