import { expect, test } from 'vitest'
import { startDevelopmentLauncher } from './development-launcher'

test('a course is traced and laid out beside the page', async () => {
  // The page that draws a layout exists only in development.
  const { page } = await startDevelopmentLauncher()
  const started: string[] = []
  page.on('worker', worker => started.push(new URL(worker.url()).pathname))
  await page.goto('https://launcher.localhost/dev/layout')
  await page.getByText(/^\d{4} shapes, built in/).waitFor()
  expect(started).toEqual([expect.stringContaining('course-map')])
  // A worker that had failed would be gone, and the page would have built the layout itself.
  expect(page.workers()).toHaveLength(1)
})
