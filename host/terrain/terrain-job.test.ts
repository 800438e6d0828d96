import { createServer } from 'node:http'
import { expect, onTestFinished, test, vi } from 'vitest'
import { loginRefusedCode } from '../../bridge/server-unreachable'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import type { TerrainEnvironment } from './environment/terrain-environment'
import { runTerrainJob } from './terrain-job'

test('a build tells the page that its login has expired', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = createServer((_request, response) => {
    response.writeHead(401).end('{"error":"expired"}')
  })
  onTestFinished(() => void server.close())
  const environment = { findTools: async () => ({ python: 'python3', environment: {} }) }
  const auth = { apiBaseUrl: await listenOnLoopback(server), accessToken: 'old' }
  const built = await runTerrainJob(
    auth,
    {
      contribute: { directoryId: 'links' },
      coordinates: { center: [9, 49] },
      distance: 1,
    },
    {
      environment: environment as unknown as TerrainEnvironment,
      userDataFolder: '/data',
      resourcesFolder: 'resources',
    },
    { signal: new AbortController().signal, send() {} },
  )
  expect(built).toMatchObject({ ok: false, cancelled: false, code: loginRefusedCode })
})
