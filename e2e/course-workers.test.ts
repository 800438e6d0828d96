import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import { newHome, startLauncher } from './launcher'

test('a course is traced and laid out beside the page', async () => {
  // The page that draws a layout exists only in development.
  const { createServer } = await import('vite')
  const configFile = fileURLToPath(new URL('../vite.config.ts', import.meta.url))
  const pages = await createServer({ configFile, logLevel: 'error', server: { port: 0 } })
  await pages.listen()
  const server = await startStandIn({ port: 0 })
  const { page, close } = await startLauncher({
    home: await newHome(),
    environment: {
      TESKGOLF_API_URL: server.address,
      GAME_FEED_URL: `${server.address}/feed`,
      TESKGOLF_DEV_SERVER: pages.resolvedUrls!.local[0]!,
    },
  })
  try {
    const started: string[] = []
    page.on('worker', worker => started.push(new URL(worker.url()).pathname))
    await page.goto('http://launcher.localhost/dev/layout')
    await page.getByText(/^\d{4} shapes, built in/).waitFor({ timeout: 60_000 })
    expect(started).toEqual([
      expect.stringContaining('course-sources'),
      expect.stringContaining('editor-build'),
    ])
    // A worker that had failed would be gone, and the page would have built the layout itself.
    expect(page.workers()).toHaveLength(1)
  } finally {
    await close()
    await server.close()
    await pages.close()
  }
})
