import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { openTestPage } from './test-page'

const root = fileURLToPath(new URL('..', import.meta.url))

const read = async (page: Page) => {
  await page.waitForFunction(() => window.journal)
  return page.evaluate(() => window.journal.read())
}
const keep = (page: Page, ...values: string[]) =>
  page.evaluate(kept => window.journal.keep(...kept), values)

test('each window finds its own edits again, and those of windows that are gone', async () => {
  const { page, close } = await openTestPage(root, 'e2e/draft/journal-page.ts')
  onTestFinished(close)
  expect(await read(page)).toEqual([])
  await keep(page, 'bent')
  await keep(page, 'bent', 'fescue')

  // A copy of a window believes to be the same one.
  const opened = page.waitForEvent('popup')
  await page.evaluate(() => void window.open(location.href))
  const copy = await opened
  expect(await read(copy)).toEqual([])
  await keep(copy, 'rye')
  await keep(page, 'bent')
  for (const [one, kept] of [
    [page, 'bent'],
    [copy, 'rye'],
  ] as const) {
    await one.reload()
    expect(await read(one)).toEqual([[kept]])
    await keep(one, kept)
  }

  await copy.close()
  await page.reload()
  expect((await read(page)).flat().sort()).toEqual(['bent', 'rye'])
  await keep(page, 'zoysia')
  await page.reload()
  expect(await read(page)).toEqual([['zoysia']])
})

test('an edit after a save writes what it has changed alone, and only it is found', async () => {
  const { page, close } = await openTestPage(root, 'e2e/draft/journal-page.ts')
  onTestFinished(close)
  await read(page)
  await keep(page, 'bent', 'fescue')
  await page.evaluate(() => window.journal.saved(false))
  expect(await keep(page, 'bent', 'rye')).toBe(1)
  await page.reload()
  expect(await read(page)).toEqual([['bent', 'rye']])
  const [unheard] = await page.evaluate(() => window.journal.unheard())
  expect(unheard).toMatchObject({ text: 'as sent', changeset: { changes: [] }, mapOpposites: [] })

  for (const isLast of [false, true]) {
    await keep(page, 'bent')
    await page.evaluate(last => window.journal.saved(last), isLast)
    await page.reload()
    expect(await read(page)).toEqual([])
  }
})

test('windows know of the latest submits, and of each once', async () => {
  const { page, close } = await openTestPage(root, 'e2e/draft/journal-page.ts')
  onTestFinished(close)
  await read(page)
  await page.evaluate(async () => {
    const now = Date.now()
    await window.journal.noteSubmit('old', 0, null)
    for (let at = 1; at <= 12; at++) await window.journal.noteSubmit(`s${at}`, now + at, null)
    // Sent once more, and answered then.
    await window.journal.noteSubmit('s11', now + 13, null)
    await window.journal.noteSubmit('s11', now + 13, '2')
  })
  const opened = page.waitForEvent('popup')
  await page.evaluate(() => void window.open(location.href))
  const other = await opened
  await read(other)
  const noted = await other.evaluate(() => window.journal.submits())
  expect(noted).toHaveLength(10)
  expect(noted.slice(-2)).toEqual(['s12 null', 's11 2'])
})
