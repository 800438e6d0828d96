import type { Page } from 'playwright-core'

/** Where something that stands on a hole is drawn, by its key. */
export async function placeOf(page: Page, key: string) {
  const mark = page.locator(`[data-element="${key}"] circle`).first()
  const { x, y, width, height } = (await mark.boundingBox())!
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
}

/** Drags the first hole's blue tee to the right, and tells where it was. */
export async function dragTee(page: Page, by: number) {
  const from = await placeOf(page, 'tee-1-Blue')
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  for (const part of [0.25, 0.6, 1]) await page.mouse.move(from.x + by * part, from.y)
  await page.mouse.up()
  return from
}
