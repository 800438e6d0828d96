// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt } from '../test-app'
import { RootErrorBoundary } from './root-error-boundary'

function Broken(): never {
  throw new Error('The green is gone')
}

test('a launcher whose page fails says so to the player and to the host', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const page = await openAt(
    '/',
    <RootErrorBoundary>
      <Broken />
    </RootErrorBoundary>,
    { platform: 'linux', answers: { reportPageCrash: () => undefined } },
  )
  await page.shows('The green is gone')
  expect(page.fake.calls.at(-1)?.name).toBe('reportPageCrash')
  await page.close()
})
