import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { startStandIn } from './start'

const server = await startStandIn({ port: 0 })
beforeEach(() => server.reset())
afterAll(() => server.close())

type File = { path: string; sha256: string; mode?: number; chunks?: { sha256: string }[] }
type Manifest = { version: string; entrypoint: string; files: File[] }

async function offered(): Promise<Manifest> {
  const folder = `${server.address}/feed/game-manifests/Linux`
  const { version } = await (await fetch(`${folder}/dev.json`)).json()
  return (await fetch(`${folder}/${version}.json`)).json()
}
const blob = (sha256: string) => fetch(`${server.address}/feed/game-blobs/${sha256}`)

test('an update changes one chunk of the big file', async () => {
  const chunksOf = ({ files }: Manifest) =>
    files.find(({ chunks }) => chunks)!.chunks!.map(({ sha256 }) => sha256)
  server.offerGame('1.3.0')
  const old = await offered()
  server.offerGame('1.4.0')
  const current = await offered()
  expect([old.version, current.version]).toEqual(['1.3.0', '1.4.0'])
  const known = chunksOf(old)
  expect(chunksOf(current).map(chunk => known.includes(chunk))).toEqual([true, true, true, false])
})

test.skipIf(process.platform === 'win32')(
  'the game notes its arguments and ends as told',
  async () => {
    const { entrypoint, files } = await offered()
    const { sha256, mode } = files.find(({ path }) => path === entrypoint)!
    const folder = await mkdtemp(join(tmpdir(), 'stand-in-game-'))
    const program = join(folder, entrypoint)
    await writeFile(program, await (await blob(sha256)).text(), { mode })
    const env = { ...process.env, TESKGOLF_STAND_IN_GAME_EXIT: '75' }
    const code = await new Promise(resolve => {
      execFile(program, ['-UserDir=/a folder', '-x'], { env }, error => resolve(error?.code))
    })
    expect(code).toBe(75)
    expect(await readFile(join(folder, 'last-start.txt'), 'utf8')).toBe('-UserDir=/a folder\n-x\n')
    await rm(folder, { recursive: true })
  },
)

test('downloads beyond the limit wait', async () => {
  const [first] = (await offered()).files
  server.limitGameDownloads(1)
  await blob(first!.sha256)
  let isAnswered = false
  const waiting = blob(first!.sha256).then(() => (isAnswered = true))
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(isAnswered).toBe(false)
  server.limitGameDownloads()
  await waiting
})
