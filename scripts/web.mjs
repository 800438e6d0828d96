// `npm run web`: the pages alone, as the web app, with live reload.
import { installPackages, loadSettings } from './set-up.mjs'

await installPackages()
loadSettings()
if (!process.env.TESKGOLF_API_URL) {
  const { startStandIn } = await import('./stand-in.mjs')
  Object.assign(process.env, await startStandIn())
}
const { servePages } = await import('./build.mjs')
const pages = await servePages('web')
pages.printUrls()
