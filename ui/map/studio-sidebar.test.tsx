// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openScreen } from '../kit/test-screen'
import { HelpPopover } from './help-popover'
import { popoverPosition } from './popover-position'
import { restoreSidebarsEvent, revealSidebarsEvent } from './sidebar-fold'
import { SidebarFoldButton, StudioSidebar } from './studio-sidebar'

beforeEach(() => localStorage.clear())
afterEach(() => vi.useRealTimers())

const key = 'sidebar-collapsed:s'
const send = (event: string) => act(async () => dispatchEvent(new Event(event)))
const toggles = () => document.querySelectorAll('[aria-expanded]')

test('a sidebar stays folded from visit to visit, but the tour sees it open', async () => {
  const sidebar = (
    <StudioSidebar id="s" side="left" label="Steps">
      inside
    </StudioSidebar>
  )
  const screen = await openScreen(sidebar)
  await screen.click(screen.find('[aria-label="Hide Steps"]'))
  expect([screen.text(), localStorage.getItem(key)]).toEqual(['Steps', '1'])

  const again = await openScreen(sidebar)
  expect(again.text()).toBe('Steps')
  await send(revealSidebarsEvent)
  expect([again.text(), localStorage.getItem(key)]).toEqual(['inside', '1'])
  await send(restoreSidebarsEvent)
  expect(again.text()).toBe('Steps')
  await again.click(again.find('[aria-label="Show Steps"]'))
  expect([again.text(), localStorage.getItem(key)]).toEqual(['inside', null])
})

test('a sidebar follows the width of the window until the player folds or unfolds it', async () => {
  const screen = await openScreen(
    <StudioSidebar id="s" side="left" label="Steps" foldsBelow={1200}>
      inside
    </StudioSidebar>,
  )
  const resizeTo = (width: number) =>
    act(async () => {
      vi.stubGlobal('innerWidth', width)
      dispatchEvent(new Event('resize'))
    })
  await resizeTo(1400)
  expect(screen.text()).toBe('inside')
  await resizeTo(700)
  expect(screen.text()).toBe('Steps')
  await screen.click(screen.find('[aria-label="Show Steps"]'))
  await resizeTo(600)
  expect([screen.text(), localStorage.getItem(key)]).toEqual(['inside', '0'])
  await screen.click(screen.find('[aria-label="Hide Steps"]'))
  await resizeTo(1400)
  expect([screen.text(), localStorage.getItem(key)]).toEqual(['inside', null])
  vi.unstubAllGlobals()
})

test('the topmost panel carries the fold button, whenever it came', async () => {
  const panel = (name: string) => (
    <header key={name} id={name}>
      <SidebarFoldButton />
    </header>
  )
  const sidebar = (...names: string[]) => (
    <StudioSidebar id="s" side="right" label="Overlays">
      {names.map(panel)}
    </StudioSidebar>
  )
  const screen = await openScreen(sidebar('a', 'b'))
  const carriers = () => [...toggles()].map(one => one.closest('header')?.id)
  expect(carriers()).toEqual(['a'])
  await screen.show(sidebar('b'))
  expect(carriers()).toEqual(['b'])
  await screen.show(sidebar('a', 'b'))
  expect(carriers()).toEqual(['a'])
  await screen.show(sidebar())
  expect(toggles()).toHaveLength(1)
})

test('help waits for the pointer to reach its card, and stays when it was pressed', async () => {
  vi.useFakeTimers()
  const screen = await openScreen(<HelpPopover topic="layers" />)
  const button = screen.find('button')
  const pointer = (type: string) =>
    act(async () => button.dispatchEvent(new MouseEvent(type, { bubbles: true })))
  const wait = (ms: number) => act(async () => vi.advanceTimersByTime(ms))
  const isOpen = () => button.getAttribute('aria-expanded') === 'true'

  // A panel slid beneath the pointer, which moves later.
  await pointer('pointerover')
  await wait(1)
  await pointer('pointermove')
  expect(isOpen()).toBe(false)
  await pointer('pointerout')

  await pointer('pointerover')
  await pointer('pointermove')
  await pointer('pointerout')
  await wait(139)
  expect(isOpen()).toBe(true)
  await wait(1)
  expect(isOpen()).toBe(false)

  await act(async () => button.click())
  await pointer('pointerout')
  await wait(1000)
  expect(isOpen()).toBe(true)
  await screen.press('Escape')
  expect(isOpen()).toBe(false)
  await act(async () => button.click())
  await screen.click(document.body)
  expect(isOpen()).toBe(false)
})

test.each([
  { where: 'beside its button', button: [100, 50], card: [124, 50] },
  { where: 'to the left near the right edge', button: [900, 50], card: [592, 50] },
  { where: 'raised near the lower edge', button: [100, 690], card: [124, 492] },
])('help opens $where', ({ button: [left, top], card }) => {
  const box = { left: left!, right: left! + 16, top: top! }
  const place = popoverPosition(box, 200, { width: 1000, height: 700 })
  expect([place.left, place.top]).toEqual(card)
})
