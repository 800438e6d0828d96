import { mkdtemp } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test } from 'vitest'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import { createOutsideAnswers } from './outside-answers'

test('answers arrive and are kept whole, even while memory is being freed', async () => {
  const server = createServer((_request, response) => {
    response.writeHead(200, { 'Cache-Control': 'immutable' }).end('terrain')
  })
  onTestFinished(() => void server.close())
  const address = await listenOnLoopback(server)
  const ask = createOutsideAnswers(await mkdtemp(join(tmpdir(), 'kept-')), [])
  const read = async (_: unknown, index: number) =>
    (await ask(`${address}/${index}`, new Headers(), new AbortController().signal)).text()

  setFlagsFromString('--expose-gc')
  const freeing = setInterval(runInNewContext('gc') as () => void, 1)
  onTestFinished(() => clearInterval(freeing))
  const whole = Array(20).fill('terrain')
  expect(await Promise.all(whole.map(read))).toEqual(whole)
  expect(await Promise.all(whole.map(read))).toEqual(whole)
})
