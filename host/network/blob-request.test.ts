import { createServer, type RequestListener } from 'node:http'
import type { Socket } from 'node:net'
import { text } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import { blobRequest } from './blob-request'
import { TransportFailure } from './http-request'

const { signal } = new AbortController()

async function serve(listener: RequestListener) {
  const server = createServer(listener)
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return listenOnLoopback(server)
}

test('a blob arrives from where it has moved, and unpacked', async () => {
  const store = await serve((request, response) => {
    if (request.url === '/old') response.writeHead(302, { Location: '/new' }).end()
    else response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(gzipSync('content'))
  })
  const answer = await blobRequest(`${store}/old`, { signal })
  expect([answer.status, await text(answer.body)]).toEqual([200, 'content'])
})

test('a connection that breaks is told from every other failure, before and in the body', async () => {
  const store = await serve((request, response) => {
    if (request.url === '/refused') response.destroy()
    else response.writeHead(200, { 'Content-Length': 9 }).write('half', () => response.destroy())
  })
  await expect(blobRequest(`${store}/refused`, { signal })).rejects.toThrow(TransportFailure)
  const { body } = await blobRequest(`${store}/cut`, { signal })
  await expect(text(body)).rejects.toThrow(TransportFailure)
})

test('a kept connection that the server has closed costs no failure', async () => {
  const used = new Set<Socket>()
  const store = await serve(({ socket }, response) => {
    if (used.has(socket)) socket.resetAndDestroy()
    else response.end('content')
    used.add(socket)
  })
  for (let request = 0; request < 3; request++) {
    const { body } = await blobRequest(store, { signal })
    expect(await text(body)).toBe('content')
    // The connection is free again a moment after the body's end.
    await new Promise(resolve => setImmediate(resolve))
  }
  expect(used.size).toBeGreaterThan(1)
})
