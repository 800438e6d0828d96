import { mkdtemp } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test } from 'vitest'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import { createOutsideAnswers } from './outside-answers'

/** Asks a server that sends these headers with each answer. */
async function outsideWith(headers: Record<string, string>) {
  const server = createServer((_request, response) => {
    response.writeHead(200, headers).end('terrain')
  })
  onTestFinished(() => void server.close())
  const address = await listenOnLoopback(server)
  const ask = createOutsideAnswers(await mkdtemp(join(tmpdir(), 'kept-')), [])
  return (path = '') => ask(`${address}/${path}`, new Headers(), new AbortController().signal)
}

test('answers arrive and are kept whole, even while memory is being freed', async () => {
  const ask = await outsideWith({ 'Cache-Control': 'immutable' })
  const read = async (_: unknown, index: number) => (await ask(String(index))).text()

  setFlagsFromString('--expose-gc')
  const freeing = setInterval(runInNewContext('gc') as () => void, 1)
  onTestFinished(() => clearInterval(freeing))
  const whole = Array(20).fill('terrain')
  expect(await Promise.all(whole.map(read))).toEqual(whole)
  expect(await Promise.all(whole.map(read))).toEqual(whole)
})

test('no answer brings cookies: the browser would send them with all that it asks of the host', async () => {
  const ask = await outsideWith({ 'Set-Cookie': 'a=b', ETag: '1' })
  expect([...(await ask()).headers.keys()]).toEqual(['date', 'etag'])
})
