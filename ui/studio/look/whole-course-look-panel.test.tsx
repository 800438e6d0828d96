// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import type { StepBodyProps } from '../step-body-props'
import WholeCourseLookPanel from './whole-course-look-panel'

test('the running game is shown how dry the greens are while the slider moves', async () => {
  const [setLook, previewLook] = [vi.fn(), vi.fn()]
  const course = { doc: {}, look: {}, lookChanges: {}, setLook }
  const props = { course, directoryId: null, previewLook } as unknown as StepBodyProps
  const page = await openAt('/', <WholeCourseLookPanel {...props} />, {
    accounts: [testAccount('a')],
  })
  await page.type(page.find('[aria-label="Greens dryness"]'), '0.4')
  expect(setLook.mock.calls).toEqual([[{ 'surfaceDryness:green': '0.4' }]])
  expect(previewLook.mock.calls).toEqual(setLook.mock.calls)
  await page.close()
})
