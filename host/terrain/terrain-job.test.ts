import { createServer } from 'node:http'
import { expect, onTestFinished, test, vi } from 'vitest'
import { loginRefusedCode } from '../../bridge/server-unreachable'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import type { TerrainEnvironment } from './environment/terrain-environment'
import { runTerrainJob } from './terrain-job'

test('a build tells the page that its login has expired, and reads no file that was not imported', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = createServer((_request, response) => {
    response.writeHead(401).end('{"error":"expired"}')
  })
  onTestFinished(() => void server.close())
  const environment = { findTools: async () => ({ python: 'python3', environment: {} }) }
  const auth = { apiBaseUrl: await listenOnLoopback(server), accessToken: 'old' }
  const buildFrom = (_file: string) =>
    runTerrainJob(
      auth,
      {
        contribute: { directoryId: 'links' },
        coordinates: { center: [9, 49] },
        distance: 1,
        dataSource: { items: [{ _file, title: 'Hills' }] },
      },
      {
        environment: environment as unknown as TerrainEnvironment,
        userDataFolder: '/data',
        resourcesFolder: 'resources',
      },
      { signal: new AbortController().signal, send() {} },
    )
  const refused = { ok: false, cancelled: false, code: loginRefusedCode }
  expect(await buildFrom('/data/terrain-cache/links/1-hills.tif')).toMatchObject(refused)
  // Another player has listed it, who knows where this one keeps a survey that is nobody else's business.
  for (const path of ['/home/me/quarry.tif', '/data/terrain-cache/../quarry.tif']) {
    expect((await buildFrom(path)).error).toBe('Hills: It is not on this machine')
  }
})
