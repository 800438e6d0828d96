// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt } from '../test-app'
import { PageErrorBoundary } from './page-error-boundary'
import { RootErrorBoundary } from './root-error-boundary'

function Broken(): never {
  throw new Error('The green is gone')
}

test.each([
  ['launcher', RootErrorBoundary],
  ['page', PageErrorBoundary],
])('a %s that fails says so to the player and to the host', async (_, Boundary) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const page = await openAt(
    '/',
    <Boundary>
      <Broken />
    </Boundary>,
    { platform: 'linux', answers: { reportPageCrash: () => undefined } },
  )
  await page.shows('The green is gone')
  expect(page.fake.calls.at(-1)?.name).toBe('reportPageCrash')
  await page.close()
})
