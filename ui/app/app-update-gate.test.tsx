// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppUpdateStatus } from '../../bridge/types/app'
import { openAt } from '../frame/test-app'
import { AppUpdateGate } from './app-update-gate'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const status = (state: AppUpdateStatus['state'], more: Partial<AppUpdateStatus> = {}) => ({
  state,
  version: '1.0.0',
  supported: true,
  ...more,
})

async function openGate(first?: AppUpdateStatus, platform: 'linux' | undefined = 'linux') {
  const answers = {
    getAppUpdateStatus: () => first ?? new Promise<AppUpdateStatus>(() => {}),
  }
  const gate = await openAt('/', <AppUpdateGate>the app</AppUpdateGate>, { platform, answers })
  return {
    ...gate,
    isOpen: () => gate.text() === 'the app',
    wait: (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000)),
    send: (next: AppUpdateStatus) => act(async () => gate.fake.emit('appUpdateStatus', next)),
  }
}

test.each([
  status('not-available'),
  status('error'),
  status('idle'),
  status('downloading', { supported: false }),
])('$state, supported $supported, opens the app at once', async first => {
  const gate = await openGate(first)
  expect(gate.isOpen()).toBe(true)
  await gate.send(status('downloaded'))
  expect(gate.isOpen()).toBe(true)
})

test.each([undefined, status('checking')])(
  'waits 8 seconds for an answer, no more',
  async first => {
    const gate = await openGate(first)
    await gate.wait(7.9)
    expect(gate.text()).toContain('Making sure you have the latest version…')
    await gate.wait(0.2)
    expect(gate.isOpen()).toBe(true)
    await gate.send(status('available'))
    expect(gate.isOpen()).toBe(true)
  },
)

test('holds the app while an update arrives, however long it takes', async () => {
  const gate = await openGate(status('checking'))
  await gate.wait(5)
  await gate.send(status('available', { latestVersion: '1.1.0' }))
  expect(gate.text()).toContain('Downloading the latest launcher (v1.1.0)…')
  expect(gate.find('[role=progressbar]').hasAttribute('aria-valuenow')).toBe(false)
  await gate.send(status('downloading', { percent: 40 }))
  expect(gate.text()).toContain('Downloading the latest launcher…40%')
  await gate.wait(14)
  await gate.send(status('downloaded', { latestVersion: '1.1.0' }))
  expect(gate.text()).toContain('Update ready')
  expect(gate.button('Restart to update')).toBeTruthy()
  await gate.click(gate.button('Not now'))
  expect(gate.isOpen()).toBe(true)
})

test('the web app has no gate', async () => {
  expect((await openAt('/', <AppUpdateGate>the app</AppUpdateGate>)).text()).toBe('the app')
})
