import { expect, test } from 'vitest'
import type { AppUpdateStatus } from '../../bridge/types/app'
import { createHandlers } from '../handlers'
import type { HostContext } from '../host-context'
import type { UpdateEvents } from '../shell/desktop-shell'
import { Emitter } from '../shell/emitter'
import { createAppUpdater } from './app-updater'

class ScriptedUpdates extends Emitter<UpdateEvents> {
  autoDownload = false
  installOnQuit = false
  installs = 0
  check = async () => {}
  pages = 0
  notePage() {
    this.pages++
  }
  notePageCrash() {
    this.pages--
  }
  checkForUpdates = () => this.check()
  async quitAndInstall() {
    this.installs++
  }
}

function launcher(packaged: boolean) {
  const service = new ScriptedUpdates()
  const sent: AppUpdateStatus[] = []
  const updater = createAppUpdater({
    identity: { version: '2.0.0', packaged },
    shell: { updater: service },
    sendToEveryWindow: (_event: string, status: AppUpdateStatus) => sent.push(status),
  } as unknown as HostContext)
  const handlers = createHandlers()
  updater.register(handlers.table)
  const ask = (name: string) => handlers.call({ send() {} }, name, [])
  return { service, sent, updater, ask }
}

test('the status follows a download, and a new check keeps what is known', async () => {
  const { service, sent, updater, ask } = launcher(true)
  updater.startAppUpdater()
  service.emit('available', '2.1.0')
  service.emit('progress', 33.4)
  service.emit('downloaded', '2.1.0')
  await ask('checkAppUpdate')
  const known = { version: '2.0.0', supported: true, latestVersion: '2.1.0' }
  expect(sent).toEqual([
    { ...known, state: 'available' },
    { ...known, state: 'downloading', percent: 33 },
    { ...known, state: 'downloaded', percent: 100 },
    { ...known, state: 'checking', percent: 100 },
  ])

  service.check = async () => {
    throw new Error('no network')
  }
  expect(await ask('checkAppUpdate')).toMatchObject({ state: 'error', error: 'no network' })
  service.emit('notAvailable')
  expect(await ask('getAppUpdateStatus')).not.toHaveProperty('error')
})

test('an update counts as working once its page asks, not when its window opens, until that crashes', async () => {
  const { service, updater, ask } = launcher(true)
  updater.startAppUpdater()
  expect(service.pages).toBe(0)
  await ask('getAppUpdateStatus')
  expect(service.pages).toBe(1)
  await ask('reportPageCrash')
  expect(service.pages).toBe(0)
})

test('a launcher run from source never updates itself', async () => {
  const { service, sent, updater, ask } = launcher(false)
  updater.startAppUpdater()
  expect(await ask('checkAppUpdate')).toEqual({ state: 'idle', version: '2.0.0', supported: false })
  await ask('quitAndInstallApp')
  expect({ sent, installs: service.installs }).toEqual({ sent: [], installs: 0 })
})
