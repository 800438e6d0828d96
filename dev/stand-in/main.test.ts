import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { buildNodeProgram } from '../../scripts/build.mjs'

test('a world belongs to one server, which keeps it until the launcher has ended', async () => {
  const outDir = await mkdtemp(join(tmpdir(), 'stand-in-'))
  onTestFinished(() => rm(outDir, { recursive: true }))
  await buildNodeProgram('dev/stand-in/main.ts', 'stand-in', { outDir })
  const start = async () => {
    const folder = join(outDir, 'world')
    const server = spawn(process.execPath, [join(outDir, 'stand-in.js')], {
      env: { ...process.env, TESKGOLF_STAND_IN_FOLDER: folder, TESKGOLF_STAND_IN_PORT: '' },
    })
    onTestFinished(() => void server.kill('SIGKILL'))
    let said = ''
    server.stderr.on('data', text => {
      said += text
    })
    const { address } = JSON.parse(String(await once(server.stdout, 'data')))
    const post = (path: string, body: object) =>
      fetch(`${address}/api/auth/${path}`, { method: 'POST', body: JSON.stringify(body) })
    return { server, post, said: () => said }
  }
  const player = { email: 'a@b.c', displayName: 'Ann', password: 'longer-one' }

  const first = await start()
  await first.post('register', player)
  const second = await start()
  expect(second.said()).toBe('')
  await second.post('register', player)
  await expect.poll(second.said).toContain('belongs to a stand-in that is running')

  // As Ctrl+C does with all that was started together.
  first.server.kill('SIGINT')
  await first.post('email/verification/request', player)
  first.server.stdin.end()
  await once(first.server, 'exit')
  expect((await (await start()).post('login', player)).status).toBe(200)
})
