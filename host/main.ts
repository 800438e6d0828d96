import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type HostBuildConfig, readBuildConfig } from '../bridge/build-config'
import { errorMessage } from './error-message'
import { windowsProgram } from './processes/windows-program'
import { ChromiumShell } from './shell/chromium/chromium-shell'
import { showFailure } from './shell/system/show-failure'
import { FeedUpdateService } from './shell/update-service'
import { startHost } from './start-host'

/** What `npm run package` puts in; absent when the program runs from source. */
declare const __TESK_PACKAGE__: { version: string; buildConfig: HostBuildConfig } | undefined

// What is printed may go to a file. On a full disk, that must not end the launcher.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

const packaged = typeof __TESK_PACKAGE__ === 'undefined' ? undefined : __TESK_PACKAGE__
const programFolder = dirname(fileURLToPath(import.meta.url))
// Tools and scripts are looked for in and beside the working folder, too. What lies where somebody happens to
// start the launcher must not run, so a packaged one works where only the system's owner puts anything.
if (packaged) process.chdir(process.platform === 'win32' ? windowsProgram('System32') : '/')
// Programs are downloaded and run: who they come from is checked, also where developers have switched that off.
if (packaged) delete process.env.NODE_TLS_REJECT_UNAUTHORIZED
const buildConfig = packaged?.buildConfig ?? readBuildConfig(process.env)
const devServer = packaged ? undefined : process.env.TESKGOLF_DEV_SERVER

const version = packaged?.version ?? process.env.npm_package_version ?? '0.0.0'

const resourcesFolder = join(programFolder, packaged ? 'resources' : '../resources')
const entry = resolve(process.argv[1] ?? '')
const updater = new FeedUpdateService({
  // A packaged program runs from versions/<version>/app. That may be a link to another disk, where other
  // things lie beside it.
  installFolder: resolve(entry, '..', '..', '..', '..'),
  version,
  buildConfig,
  quit: () => shell.quit(),
})
// An update on its first start has a channel to the version that tries it.
const isOnTrial = packaged !== undefined && process.send !== undefined
if (packaged && !isOnTrial && (await updater.startAnother(process.argv.slice(2)))) process.exit()

const shell = new ChromiumShell({
  bridgeScriptPath: join(programFolder, 'bridge.js'),
  updater,
  startCommand: [process.execPath, entry],
  iconPath: join(resourcesFolder, 'icons', 'icon.png'),
})

shell.on('willQuit', () => updater.end())

const started = await startHost({
  shell,
  buildConfig,
  packaged: packaged !== undefined,
  version,
  resourcesFolder,
  page: devServer ? { devServer } : { folder: join(programFolder, 'renderer') },
  argv: process.argv.slice(1),
}).catch(async error => {
  console.error('[startup] the launcher could not start:', errorMessage(error))
  process.exitCode = 1
  // Started from a menu or by a link, nobody reads the line above.
  if (!process.stderr.isTTY && !isOnTrial) await showFailure(errorMessage(error))
  // Last: it ends the process within half a minute, and a message on Windows with it.
  await shell.quit()
})
if (started === false) {
  console.log('[startup] the launcher is already running')
  updater.noteAlreadyOpen()
}
