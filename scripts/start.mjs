// `npm start`: from a fresh checkout to the launcher's window.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { installPrograms } from './install-programs.mjs'
import { installPackages, loadSettings, root } from './set-up.mjs'
import { buildIfChanged } from './up-to-date.mjs'

const liveReload = process.argv.includes('--dev')

if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.error(
    'There is no display here for the launcher’s window. `npm run web` serves its pages to a browser.',
  )
  process.exit(1)
}
await installPackages()
loadSettings()
// The stand-in server lets the launcher build terrain with the system's own tools.
const terrainTools = process.env.TESKGOLF_API_URL ? [] : ['gdal-bin', 'proj-bin']
installPrograms({ needed: ['chromium'], useful: [...terrainTools, 'zenity'] })

await buildIfChanged('program', /^(host[-.]|bridge\.js$|renderer$)/, async () => {
  const { buildProgram } = await import('./build.mjs')
  await buildProgram()
})

const environment = { ...process.env }
if (!environment.TESKGOLF_API_URL) {
  const { buildStandInGame, startStandIn } = await import('./stand-in.mjs')
  Object.assign(environment, await startStandIn())
  if (!environment.TESKGOLF_GAME_EXE) {
    Object.assign(environment, await buildStandInGame(), { TESKGOLF_STAND_IN_GAME_WINDOW: 'open' })
  }
}
if (liveReload) {
  const { servePages } = await import('./build.mjs')
  const pages = await servePages()
  environment.TESKGOLF_DEV_SERVER = pages.resolvedUrls.local[0]
}

const host = spawn(process.execPath, [join(root, 'dist', 'host.js'), ...process.argv.slice(2)], {
  cwd: root,
  env: environment,
  stdio: 'inherit',
})
// The host ends in its own time, after its last work. On Windows the console tells it itself, and
// "kill" would end it at once.
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) {
  process.on(signal, () => process.platform !== 'win32' && host.kill(signal))
}
host.on('exit', code => process.exit(code ?? 1))
