import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'

const renderer = fileURLToPath(new URL('../dist/renderer', import.meta.url))

/** From the next load on, the page takes this system for the one that has the editor's pages. */
export async function showAsOnWindows(page: Page) {
  await page.route('**/assets/index-*.js', async route => {
    const script = await readFile(renderer + new URL(route.request().url()).pathname, 'utf8')
    await route.fulfill({
      contentType: 'text/javascript',
      body: script.replaceAll('win32', process.platform),
    })
  })
}
