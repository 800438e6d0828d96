import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { flush } from '@sentry/node'
import { expect, test } from 'vitest'
import { readBuildConfig } from '../../bridge/build-config'
import type { DesktopShell, ShellEvents } from '../shell/desktop-shell'
import { Emitter } from '../shell/emitter'
import { initCrashReporting } from './crash-reporting'

test('a fault of the browser is reported with the build and the installation, a wanted end is not', async () => {
  let received = ''
  const service = createServer(async (request, response) => {
    let body = ''
    for await (const chunk of request) body += chunk
    received += `${body}\n`
    response.end('{}')
  })
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve))
  const { port } = service.address() as AddressInfo

  const shell = Object.assign(new Emitter<ShellEvents>(), { displayBackend: () => undefined })
  const setCrashReportUser = await initCrashReporting(
    readBuildConfig({ TESKGOLF_CRASH_DSN: `http://${'a'.repeat(32)}@127.0.0.1:${port}/1` }),
    {
      name: 'launcher',
      version: '1.2.3',
      packaged: true,
      agentName: undefined,
      localProdProfile: false,
    },
    shell as unknown as DesktopShell,
  )
  setCrashReportUser('install-1')
  shell.emit('childProcessGone', 'browser', 'killed', 9, undefined)
  shell.emit('childProcessGone', 'browser', 'oom', 5, undefined)
  await flush(5000)
  service.close()

  const reports = received
    .split('\n')
    .filter(line => line.startsWith('{'))
    .map(line => JSON.parse(line))
    .filter(item => item.message)
  expect(reports).toMatchObject([
    {
      message: 'The browser process ended: oom',
      release: 'tesk-golf-launcher@1.2.3',
      environment: 'production',
      user: { id: 'install-1' },
      tags: { process: 'main', channel: 'prod', install_id: 'install-1' },
    },
  ])
})
