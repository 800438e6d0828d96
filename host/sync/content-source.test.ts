import { createServer, type Server } from 'node:http'
import { afterEach, expect, test, vi } from 'vitest'
import { loginRefusedCode, serverUnreachable } from '../../bridge/server-unreachable'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import { errorMessage } from '../error-message'
import { editorWorld } from '../ue5/editor-world.fixture'
import { gameFeedSource, projectToolingSource } from './content-source'

let server: Server | undefined
afterEach(() => void server?.close())

async function serve(answer: (request: string, body: string) => unknown) {
  const requests: string[] = []
  server = createServer(async (request, response) => {
    let body = ''
    for await (const piece of request) body += piece
    const { authorization = '' } = request.headers
    const line = `${request.method} ${request.url} ${authorization}`.trim()
    requests.push(line)
    const found = answer(line, body)
    response.writeHead(found === undefined ? 401 : 200)
    response.end(JSON.stringify(found ?? { error: 'signed out' }, null, 2))
  })
  return { url: `${await listenOnLoopback(server)}/`, requests }
}

test('the game feed: pointer by channel, then the manifest; blobs need no request', async () => {
  const { url, requests } = await serve(() => ({ version: '7' }))
  const source = gameFeedSource({ feedUrl: `${url}/`, platform: 'Mac', channel: 'dev' })
  await source.fetchManifest()
  expect(requests).toEqual(['GET /game-manifests/Mac/dev.json', 'GET /game-manifests/Mac/7.json'])
  expect(await source.blobUrls(['ab'])).toEqual({ ab: `${url}game-blobs/ab` })
})

test('a launcher without a game feed says so', async () => {
  const feed = gameFeedSource({ feedUrl: '', platform: 'Linux', channel: 'prod' })
  await expect(feed.fetchManifest()).rejects.toThrow('no game feed configured')
})

test('a player is told of the network when its sign-in page answers instead', async () => {
  server = createServer((_request, response) => response.end('<!doctype html>Welcome'))
  const feedUrl = await listenOnLoopback(server)
  const feed = gameFeedSource({ feedUrl, platform: 'Linux', channel: 'prod' })
  await expect(feed.fetchManifest()).rejects.toThrow('Does this network want you to sign in first?')
})

test('a server that accepts and never answers is given up', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = createServer(() => {})
  const feedUrl = await listenOnLoopback(server)
  const feed = gameFeedSource({ feedUrl, platform: 'Linux', channel: 'prod' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const failure = feed.fetchManifest().catch(error => error)
  await vi.advanceTimersByTimeAsync(3 * 60_000)
  vi.useRealTimers()
  expect(errorMessage(await failure)).toBe(serverUnreachable)
  server.closeAllConnections()
})

test('the editor project is asked for with the session, and a refusal is final', async () => {
  const manifest = { version: '1', files: [] }
  const { url } = await serve((line, body) => {
    if (!line.endsWith(' Bearer key')) return
    if (line.startsWith('GET /api/tooling/plotwright/manifest/latest')) return manifest
    const { hashes } = JSON.parse(body) as { hashes: string[] }
    if (line.startsWith('POST /api/tooling/blobs/presign-batch')) return { urls: { ab: hashes[0] } }
  })
  const source = projectToolingSource({ apiBaseUrl: url, accessToken: 'key' })
  expect(await source.fetchManifest()).toEqual(manifest)
  expect(await source.blobUrls(['ab'])).toEqual({ ab: 'ab' })

  const signedOut = projectToolingSource({ apiBaseUrl: url, accessToken: 'old' })
  await expect(signedOut.fetchManifest()).rejects.toThrow(
    'fetch manifest failed (401): {"error":"signed out"}',
  )
})

test('the page can tell an expired login from other failures of the editor project', async () => {
  const { call, auth } = await editorWorld()
  const expired = { ...auth, accessToken: 'old' }
  expect(await call('syncProject', expired)).toMatchObject({ ok: false, code: loginRefusedCode })
})
