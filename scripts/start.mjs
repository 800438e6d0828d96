// `npm start`: from a fresh checkout to the launcher's window.
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { installBrowser, installPackages, root } from './set-up.mjs'

const liveReload = process.argv.includes('--dev')

if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.error(
    'There is no display here for the launcher’s window. `npm run web` serves its pages to a browser.',
  )
  process.exit(1)
}
installPackages()
installBrowser()
if (existsSync(join(root, '.env'))) process.loadEnvFile(join(root, '.env'))

const { buildProgram } = await import('./build.mjs')
await buildProgram()

const environment = { ...process.env }
if (!environment.TESKGOLF_API_URL) {
  const { startStandIn } = await import('./stand-in.mjs')
  Object.assign(environment, await startStandIn())
}
if (liveReload) {
  // Building the server or program before has set this to production.
  process.env.NODE_ENV = 'development'
  const { createServer } = await import('vite')
  const pages = await createServer({ configFile: join(root, 'vite.config.ts') })
  await pages.listen()
  environment.TESKGOLF_DEV_SERVER = pages.resolvedUrls.local[0]
}

const host = spawn(process.execPath, [join(root, 'dist', 'host.js'), ...process.argv.slice(2)], {
  cwd: root,
  env: environment,
  stdio: 'inherit',
})
// The host ends in its own time, after its last work.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => host.kill(signal))
host.on('exit', code => process.exit(code ?? 1))
