import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopShell, WindowEvents } from '../shell/desktop-shell'
import { Emitter } from '../shell/emitter'
import { createMainWindowOwner } from './main-window'

class PlainWindow extends Emitter<WindowEvents> {
  show = vi.fn(async () => {})
  focus = vi.fn(async () => {})
}

let errors: string[] = []
beforeEach(() => {
  errors = []
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockImplementation((...args) => void errors.push(args.join(' ')))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function desktop() {
  const open: PlainWindow[] = []
  const shell = {
    windows: () => open,
    displayBackend: () => undefined,
    gpuFeatureStatus: async () => ({ webgl: 'disabled' }),
    async createWindow() {
      await Promise.resolve()
      open.push(new PlainWindow())
      return open.at(-1)
    },
  } as unknown as DesktopShell
  const options = { developerTools: false, background: false, onCreated() {} }
  return { open, owner: createMainWindowOwner(shell, options) }
}

test('only a window that stays unpainted for 20 s is reported', async () => {
  const { open, owner } = desktop()
  await owner.createMainWindow()
  open[0]?.emit('readyToShow')
  expect(open[0]?.show).toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(errors).toEqual([])

  await owner.createMainWindow()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(errors[0]).toMatch(/^\[window\] never ready to show after 20 s \{.*"webgl":"disabled"/)
})

test('two wishes for the window at once open one, a later one focuses it', async () => {
  const { open, owner } = desktop()
  await Promise.all([owner.focusMainWindow(), owner.focusMainWindow()])
  expect(open).toHaveLength(1)
  await owner.focusMainWindow()
  expect(open[0]?.focus).toHaveBeenCalledOnce()
})

test('the log takes the page’s errors and its heap notes, nothing else', async () => {
  const { open, owner } = desktop()
  await owner.createMainWindow()
  open[0]?.emit('console', 'warning', 'm', 's', 12)
  open[0]?.emit('console', 'info', '[draft] heap 3 MB', 's', 1)
  open[0]?.emit('console', 'info', 'chatter', 's', 1)
  expect(errors).toEqual(['[renderer:warning] m (s:12)'])
  expect(vi.mocked(console.log).mock.calls).toEqual([['[renderer] [draft] heap 3 MB']])
})
