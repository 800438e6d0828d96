import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { expect, test } from 'vitest'
import type { Bridge } from '../bridge/operations'
import { listenOnLoopback } from '../dev/listen-on-loopback'
import { openBareWindow } from './bare-window'
import { newHome, startProgram } from './launcher'

const size = 512 * 1024 * 1024

test('half a gigabyte crosses the bridge in both directions, and failures keep their words', async () => {
  const home = await newHome()
  const install = join(home, '.config/tesk-golf-launcher-local/TeskGolf')
  await mkdir(install, { recursive: true })
  const manifest = { version: 'v1', entrypoint: 'TeskGolf.sh', files: [] }
  await writeFile(join(install, '.qzmanifest.json'), JSON.stringify(manifest))

  const content = Buffer.alloc(size, 'tesk golf ')
  const server = createServer((_request, response) => response.end(content))
  const address = await listenOnLoopback(server)
  const launcher = await startProgram({ home })
  try {
    const window = await openBareWindow(launcher.port)
    const staged = await window.evaluate<Awaited<ReturnType<Bridge['stageRuntimeCourse']>>>(
      `qz.fetchBytes('${address}').then(bytes => qz.stageRuntimeCourse('course', bytes))`,
    )
    const failure = await window.evaluate(
      `qz.fetchBytes('file:///etc/hosts').catch(error => error.message)`,
    )
    if (!staged.ok) throw new Error(staged.error)
    const hash = createHash('sha256')
    await pipeline(createReadStream(staged.zipPath), hash)
    expect(hash.digest('hex')).toBe(createHash('sha256').update(content).digest('hex'))
    expect(failure).toBe('fetchBytes: http(s) URL required')
    await window.close()
    expect(await launcher.ended).toBe(0)
  } finally {
    server.close()
  }
})
