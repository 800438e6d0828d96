import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { onTestFinished } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, reservePort, startLauncher } from './launcher'

/** The launcher with the pages that exist only in development, and a server of its own. */
export async function startDevelopmentLauncher() {
  const { createServer } = await import('vite')
  const configFile = fileURLToPath(new URL('../vite.config.ts', import.meta.url))
  const pages = await createServer({
    configFile,
    logLevel: 'error',
    // What one server makes of the packages, another would make anew under its pages.
    cacheDir: join(await newHome(), 'vite'),
    // Live reload asks for the port by its number.
    server: { port: await reservePort(), strictPort: true },
  })
  onTestFinished(() => pages.close())
  await pages.listen()
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  return startLauncher({
    home: await newHome(),
    environment: {
      TESKGOLF_API_URL: server.address,
      GAME_FEED_URL: `${server.address}/feed`,
      TESKGOLF_DEV_SERVER: pages.resolvedUrls!.local[0]!,
    },
  })
}
