/*
 * Checks that cancelling around the end of a gzip answer never leaves a transfer hanging. A local
 * server sends the answer in two parts and calls `onSent` after the second, which cancels the
 * transfer a few turns of the event loop later.
 */
import { createHash, randomBytes } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as turn } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { listenOnLoopback } from '../../../dev/listen-on-loopback'
import { downloadVerified, fetchChunk } from './download'

test('a cancel ends a transfer whose compressed answer is still being unpacked', async () => {
  const content = randomBytes(20_000)
  const packed = gzipSync(content)
  const chunk = { sha256: createHash('sha256').update(content).digest('hex'), size: content.length }
  let onSent = () => {}
  const server = createServer((_request, response) => {
    // A gzip header takes 10 bytes, so the transfer has its answer but none of the content yet.
    response.writeHead(200, { 'Content-Encoding': 'gzip' }).write(packed.subarray(0, 10))
    setTimeout(() => response.end(packed.subarray(10), () => onSent()), 5)
  })
  const url = await listenOnLoopback(server)
  const folder = await mkdtemp(join(tmpdir(), 'download-'))
  onTestFinished(async () => {
    server.closeAllConnections()
    server.close()
    await rm(folder, { recursive: true, force: true })
  })

  const transfers = [
    (signal: AbortSignal) => fetchChunk(url, chunk, signal),
    (signal: AbortSignal) =>
      downloadVerified({
        ...chunk,
        url,
        target: join(folder, 'file'),
        unfinished: join(folder, 'part'),
        signal,
      }),
  ]
  for (const transfer of transfers) {
    for (let round = 0; round < 60; round++) {
      const cancel = new AbortController()
      onSent = async () => {
        // Waits 0 to 5 turns, ten rounds each, to hit different moments of the unpacking.
        for (let turns = round % 6; turns > 0; turns--) await turn()
        cancel.abort()
      }
      // Too late for some, which then succeed; what counts is that each one ends.
      const outcome = await transfer(cancel.signal).catch(error => error.name)
      // Only a failure gives a string, the error's name. A transfer that hangs would run into the
      // test's time limit instead.
      if (typeof outcome === 'string') expect(outcome).toMatch(/Error$/)
    }
  }
})
