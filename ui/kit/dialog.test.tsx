// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { Button } from './button'
import { Dialog } from './dialog'
import { openScreen } from './test-screen'

function Row({ onRow }: { onRow: () => void }) {
  const [open, setOpen] = useState(false)
  return (
    // biome-ignore lint/a11y: stands for a clickable row of a list
    <div onClick={onRow}>
      <Button
        onClick={event => {
          event.stopPropagation()
          setOpen(true)
        }}
      >
        Rename
      </Button>
      <Dialog open={open} title="Rename" onClose={() => setOpen(false)}>
        <p id="words">Some words</p>
      </Dialog>
    </div>
  )
}

test('a dialog closes by a click beside it, keeps clicks to itself and gives the focus back', async () => {
  const onRow = vi.fn()
  const screen = await openScreen(<Row onRow={onRow} />)
  screen.button('Rename').focus()
  await screen.click(screen.button('Rename'))
  await screen.click(screen.find('#words'))
  const panel = screen.find('[role=dialog]')

  // Selecting text from inside the panel to beside it ends in a click on the backdrop.
  const backdrop = panel.parentElement!
  const pressThenClickBackdrop = (pressed: Element, detail = 1) =>
    act(async () => {
      pressed.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, detail }))
      backdrop.click()
    })
  await pressThenClickBackdrop(panel)
  expect(document.querySelector('[role=dialog]')).not.toBeNull()

  // The button that opened the dialog was clicked twice.
  await pressThenClickBackdrop(backdrop, 2)
  expect(document.querySelector('[role=dialog]')).not.toBeNull()

  await screen.click(backdrop)
  expect(document.querySelector('[role=dialog]')).toBeNull()
  expect(onRow).not.toHaveBeenCalled()
  await expect.poll(() => document.activeElement).toBe(screen.button('Rename'))
})

function Rounds() {
  const [rounds, setRounds] = useState(['First', 'Second', 'Third'])
  const [doomed, doom] = useState<string | null>(null)
  return (
    <>
      {rounds.map(round => (
        <li key={round}>
          <Button onClick={() => doom(round)}>{round}</Button>
        </li>
      ))}
      <Dialog open={doomed !== null} title="Delete it?">
        <Button
          onClick={() => {
            setRounds(rounds.filter(round => round !== doomed))
            doom(null)
          }}
        >
          Delete
        </Button>
      </Dialog>
    </>
  )
}

test('the next row has the focus once a dialog has deleted the one it was opened from', async () => {
  const screen = await openScreen(<Rounds />)
  for (const [deleted, next] of [
    ['Second', 'Third'],
    ['Third', 'First'],
  ] as const) {
    screen.button(deleted).focus()
    await screen.click(screen.button(deleted))
    await screen.click(screen.button('Delete'))
    await expect.poll(() => document.activeElement).toBe(screen.button(next))
  }
})
