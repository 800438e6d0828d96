// `npm run web`: the pages alone, as the web app, with live reload.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { installPackages, root } from './set-up.mjs'

installPackages()
if (existsSync(join(root, '.env'))) process.loadEnvFile(join(root, '.env'))
if (!process.env.TESKGOLF_API_URL) {
  const { startStandIn } = await import('./stand-in.mjs')
  Object.assign(process.env, await startStandIn())
}
// Building the server or program before has set this to production.
process.env.NODE_ENV = 'development'
const { createServer } = await import('vite')
const pages = await createServer({ configFile: join(root, 'vite.config.ts'), mode: 'web' })
await pages.listen()
pages.printUrls()
