// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { Dialog } from '../../kit/dialog'
import { openScreen } from '../../kit/test-screen'
import RunningTour from './running-tour'

test('a dialog that opens during a tour lies above it, and Escape closes the upper one', async () => {
  // Both are bare spies, so a call closes nothing: the dialog goes only when the page is shown
  // without it.
  const [closeDialog, endTour] = [vi.fn(), vi.fn()]
  const page = (isDialogOpen: boolean) => (
    <>
      <p>The steps</p>
      <RunningTour
        stops={[{ target: 'p', title: 'The steps', content: 'Each is a part of the course.' }]}
        onEnd={endTour}
      />
      <Dialog open={isDialogOpen} title="Your session expired" onClose={closeDialog} />
    </>
  )
  const screen = await openScreen(page(false))
  const words = await vi.waitFor(() => screen.find('[aria-label="The steps"]'))
  await screen.show(page(true))
  // Without an ancestor that sets a z-index this is NaN, and the comparison fails.
  const layerOf = (element: Element) =>
    Number(element.closest<HTMLElement>('[style*="z-index"]')?.style.zIndex)
  expect(layerOf(screen.find('[role="dialog"]'))).toBeGreaterThan(layerOf(words))

  await screen.press('Escape')
  expect(closeDialog).toHaveBeenCalled()
  // The tour hears the key first, in the capture phase, but finds a modal dialog that isn't its
  // own words and lets the key through.
  expect(endTour).not.toHaveBeenCalled()
  await screen.show(page(false))
  await screen.press('Escape')
  await vi.waitFor(() => expect(endTour).toHaveBeenCalled())
  await screen.close()
})
