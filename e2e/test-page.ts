import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../host/shell/chromium/find-browser'

/** Serves a page that is made of one script, for a single part of the program, and opens it. */
export async function openTestPage(
  root: string,
  script: string,
  browserArgs: readonly string[] = [],
) {
  // Benchmarks are bundled, and the server must not be.
  const packageName = 'vite'
  const { createServer }: typeof import('vite') = await import(/* @vite-ignore */ packageName)
  const cacheDir = await mkdtemp(join(tmpdir(), 'tesk-page-'))
  const pages = await createServer({
    configFile: resolve(root, 'vite.config.ts'),
    mode: 'web',
    logLevel: 'error',
    cacheDir,
    server: { port: 0, hmr: false },
  })
  await pages.listen()
  const address = `${pages.resolvedUrls!.local[0]}test-page`
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox', ...browserArgs],
  })
  const page = await browser.newPage({ viewport: { width: 1600, height: 900 } })
  // Also for windows that it opens.
  await page.context().route(address, route =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      body: `<!doctype html><body><script type="module" src="/@fs${resolve(root, script)}"></script>`,
    }),
  )
  await page.goto(address)
  const close = async () => {
    await browser.close()
    await pages.close()
    await rm(cacheDir, { recursive: true, force: true })
  }
  return { page, close }
}
