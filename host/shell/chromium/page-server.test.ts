import { connect } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { WebSocket } from 'ws'
import {
  loginRefusedCode,
  serverUnreachable,
  unreachableCode,
} from '../../../bridge/server-unreachable'
import { createWireReader, createWireSender } from '../../../bridge/wire'
import { TransportFailure } from '../../network/http-request'
import type { PagePort } from '../desktop-shell'
import { startPageServer } from './page-server'

async function openPage(address: string) {
  const socket = new WebSocket(address)
  const received: unknown[] = []
  const read = createWireReader(message => received.push(message))
  socket.on('message', (data, binary) => read(binary ? (data as Buffer) : data.toString()))
  await new Promise(resolve => socket.once('open', resolve))
  const send = createWireSender({ send: data => socket.send(data), drained: async () => {} })
  const close = () =>
    new Promise(resolve => {
      socket.once('close', resolve)
      socket.close()
    })
  return { received, send, close }
}

test('a job tells its page how far it is, and the page that a reload puts in its place', async () => {
  const callers: PagePort[] = []
  const server = await startPageServer({
    page: { folder: '/' },
    schemes: new Map(),
    outsideOrigins: [],
    outsideAnswers: async () => new Response(),
    async onRequest(caller) {
      callers.push(caller)
    },
  })
  onTestFinished(() => server.close())

  const first = await openPage(server.bridgeAddress)
  first.send({ id: 1, name: 'syncGame', args: [] })
  await expect.poll(() => callers.length).toBe(1)
  callers[0]!.send('gameSyncProgress', 1)
  await expect.poll(() => first.received).toContainEqual({ event: 'gameSyncProgress', payload: 1 })

  await first.close()
  callers[0]!.send('gameSyncProgress', 2)
  const second = await openPage(server.bridgeAddress)
  callers[0]!.send('gameSyncProgress', 3)
  await expect.poll(() => second.received).toEqual([{ event: 'gameSyncProgress', payload: 3 }])
})

test('a failure for want of an answer or a good login is told by code, also when others made more of it', async () => {
  const failures: Record<string, Error> = {
    away: new Error('No catalogue', { cause: new TransportFailure('fetch failed') }),
    full: new Error('No room'),
    expired: Object.assign(new Error('presign upload failed (401)'), { status: 401 }),
  }
  const server = await startPageServer({
    page: { folder: '/' },
    schemes: new Map(),
    outsideOrigins: [],
    outsideAnswers: async () => new Response(),
    onRequest: (_caller, name) => Promise.reject(failures[name]),
  })
  onTestFinished(() => server.close())
  const page = await openPage(server.bridgeAddress)
  page.send({ id: 1, name: 'away', args: [] })
  page.send({ id: 2, name: 'full', args: [] })
  page.send({ id: 3, name: 'expired', args: [] })
  await expect
    .poll(() => page.received)
    .toEqual([
      { id: 1, failure: serverUnreachable, code: unreachableCode },
      { id: 2, failure: 'No room' },
      { id: 3, failure: 'presign upload failed (401)', code: loginRefusedCode },
    ])
})

test('whoever lacks the key is turned away, whatever they send, and the launcher runs on', async () => {
  const server = await startPageServer({
    page: { folder: '/' },
    schemes: new Map([['swing-clip', async () => new Response('clip')]]),
    outsideOrigins: [],
    outsideAnswers: async () => new Response(),
    async onRequest() {},
  })
  onTestFinished(() => server.close())
  const ask = (path: string, headers: string[], hangUp = false) =>
    new Promise<string>(resolve => {
      const socket = connect(server.port, '127.0.0.1')
      let answer = ''
      socket.on('data', data => {
        answer += data
        socket.destroy()
      })
      socket.on('close', () => resolve(answer.split('\r\n')[0] ?? ''))
      const lines = [`GET ${path} HTTP/1.1`, 'Host: localhost', ...headers, '', '']
      socket.write(lines.join('\r\n'), 'latin1', () => hangUp && socket.resetAndDestroy())
    })
  const upgrade = [
    'Connection: Upgrade',
    'Upgrade: websocket',
    'Sec-WebSocket-Version: 13',
    'Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==',
  ]
  const length = server.key.length
  const clip = `${server.root}/swing-clip.localhost/1`

  expect(await ask(clip, [])).toContain('403')
  expect(await ask(clip, [`x-launcher-key: ${'é'.repeat(length)}`])).toContain('403')
  expect(await ask('//', upgrade)).toContain('403')
  expect(await ask(`/bridge?key=${'%C3%A9'.repeat(length)}`, upgrade)).toContain('403')
  await ask('/bridge', upgrade, true)
  expect(await ask(clip, [`x-launcher-key: ${server.key}`])).toContain('200')
  // Another start's address, under which a browser may have kept somebody else's answer.
  const earlier = clip.replace(server.root, `/${'0'.repeat(32)}`)
  expect(await ask(earlier, [`x-launcher-key: ${server.key}`])).toContain('403')
  expect(await ask(`/bridge?key=${server.key}`, upgrade)).toContain('101')
})
