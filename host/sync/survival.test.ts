import { fork } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build } from 'vite'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { SyncResult } from '../../bridge/types/sync'
import type { FeedFaults } from '../../dev/feed-server'
import { threadPrograms } from '../../scripts/thread-program.mjs'
import { noise, syncBench, textTree } from './sync.fixture'

let folder: string
let program: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'sync-program-'))
  program = await bundleChild(folder)
})
afterAll(() => rm(folder, { recursive: true }))
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/**
 * Kills installs, updates and roll-backs at random moments, under every fault a feed or a disk can
 * have, and lets one finish now and then. Whatever happened before, the folder then holds the
 * version's bytes and the player's own files.
 */
const seed = 20_240_611
const rounds = 24
const chunkSize = 20_000

test('an install survives being killed at any moment', { timeout: 300_000 }, async () => {
  const bench = await syncBench()
  const versions = makeVersions()
  for (const [version, content] of Object.entries(versions)) {
    await bench.feed.publish({ version, content, chunkSize, bundleFilesUpTo: 500 })
  }
  const own: Record<string, string> = {
    'Saved/player.sav': 'my round',
    'Content/mine.pak': 'my mod',
  }
  for (const [path, content] of Object.entries(own)) await bench.write(path, content)

  const random = dice(seed)
  const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)] as T
  const seen = { killed: 0, failed: 0, completed: 0 }
  let longest = 100
  for (let round = 1; round <= rounds; round++) {
    const version = pick(Object.keys(versions))
    bench.feed.pointTo(version)
    const finishes = round % 4 === 0
    const fullDisk = !finishes && random() < 0.25
    bench.feed.faults = pickFaults(pick, random)
    const { outcome, workMs } = await runChild(
      program,
      [bench.server.url, bench.installDir],
      fullDisk
        ? { diskSpace: random() * 100_000 }
        : { killWhen: finishes ? undefined : () => wait(random() * 0.5 * longest) },
    )
    if (outcome === 'killed') seen.killed++
    else if ('error' in outcome) seen.failed++
    else seen.completed++
    if (!finishes) continue

    const where = `seed ${seed}, round ${round}, version ${version}`
    expect(outcome, where).toMatchObject({ ok: true, version })
    longest = Math.max(longest, Math.min(1000, workMs))
    const files = Object.entries(await bench.files())
    const expected = { ...textTree(versions[version]!), ...own }
    expect(files.map(([path]) => path).sort(), where).toEqual(Object.keys(expected).sort())
    const wrong = files.filter(([path, bytes]) => bytes !== expected[path]).map(([path]) => path)
    expect(wrong, where).toEqual([])
  }
  expect(seen.killed).toBeGreaterThan(5)
  expect(seen.failed).toBeGreaterThan(0)
})

describe('a download that stopped half-way goes on from there', () => {
  const size = 200_000
  const half = size / 2
  const rest = { range: `bytes=${half}-${size - 1}` }
  const content = { a: noise(1, size), b: noise(2, size), c: noise(3, size) }

  /** A feed whose first answers for `a` and `b` fall silent half-way. */
  async function stallingBench() {
    const bench = await syncBench()
    const { files } = await bench.feed.publish({ version: '1', content })
    const toStall = new Set(files.slice(0, 2).map(file => file.sha256))
    bench.feed.faults.spoil = sha256 => (toStall.delete(sha256) ? 'stall' : undefined)
    const unfinished = async () =>
      Object.entries(await bench.files()).filter(([path]) => path.includes('part-'))
    const untilStalled = async () => {
      const lengths = async () => (await unfinished()).map(([, bytes]) => bytes.length)
      await expect.poll(lengths).toEqual([half, half])
      await expect.poll(bench.files).toHaveProperty('c')
    }
    return { ...bench, unfinished, untilStalled }
  }

  async function cancelledBench() {
    const bench = await stallingBench()
    const cancel = new AbortController()
    const running = bench.sync(cancel.signal)
    await bench.untilStalled()
    cancel.abort()
    expect(await running).toMatchObject({ cancelled: true })
    bench.feed.requests = []
    bench.events.length = 0
    return bench
  }

  test('after a cancel, and so does its progress', async () => {
    const bench = await cancelledBench()
    expect(await bench.sync()).toMatchObject({ ok: true, filesWritten: 2 })
    expect(bench.feed.requests).toMatchObject([rest, rest])
    expect(await bench.files()).toEqual(textTree(content))
    const begun = bench.events.find(({ phase }) => phase === 'downloading')
    expect(begun).toMatchObject({ bytesDone: size, bytesTotal: 3 * size })
    expect(bench.events.at(-1)).toMatchObject({ bytesDone: 3 * size, bytesTotal: 3 * size })
  })

  test('after the launcher was killed, though its record is lost', async () => {
    const bench = await stallingBench()
    const { server, installDir } = bench
    await runChild(program, [server.url, installDir], { killWhen: bench.untilStalled })
    await rm(join(installDir, '.qzsync-progress.json'))
    bench.feed.requests = []
    await bench.sync()
    expect(bench.feed.requests).toMatchObject([rest, rest])
    expect(await bench.files()).toEqual(textTree(content))
  })

  test('after a lost line, within the same run', async () => {
    const bench = await stallingBench()
    const running = bench.sync()
    await bench.untilStalled()
    bench.feed.requests = []
    bench.server.breakConnections()
    expect(await running).toMatchObject({ ok: true })
    expect(bench.feed.requests).toMatchObject([rest, rest])
    expect(await bench.files()).toEqual(textTree(content))
  })

  test('for a version that came meanwhile, which leaves nothing else behind', async () => {
    const bench = await cancelledBench()
    const next = { 'moved/a': content.a, c: content.c }
    await bench.feed.publish({ version: '2', content: next })
    bench.feed.faults.spoil = () => 'cut'
    await expect(bench.sync()).rejects.toThrow('download of moved/a failed')
    expect(await bench.unfinished()).toHaveLength(1)
    bench.feed.faults = {}
    await bench.sync()
    expect(bench.feed.requests.every(({ range }) => range)).toBe(true)
    expect(await bench.files()).toEqual(textTree(next))
  })

  test.each<{ trouble: string; faults?: FeedFaults; onDisk?: Buffer }>([
    { trouble: 'the store serves no ranges', faults: { ranges: 'none' } },
    { trouble: 'the store packs everything', faults: { gzip: true } },
    { trouble: 'what was there is damaged', onDisk: noise(9, half) },
    { trouble: 'what was there is too long', onDisk: noise(9, 2 * size) },
  ])('or begins again: $trouble', async ({ faults = {}, onDisk }) => {
    const bench = await cancelledBench()
    bench.feed.faults = faults
    for (const [path] of onDisk ? await bench.unfinished() : []) await bench.write(path, onDisk!)
    expect(await bench.sync()).toMatchObject({ ok: true })
    expect(await bench.files()).toEqual(textTree(content))
    const begun = bench.events.filter(({ phase }) => phase !== 'checking')
    const shown = begun.map(event => event.bytesDone)
    expect(shown).toEqual(shown.toSorted((a, b) => a - b))
    expect(shown.at(-1)).toBe(3 * size)
  })

  test('chunk by chunk, where an installed file is rebuilt', async () => {
    const chunks = (...seeds: number[]) => Buffer.concat(seeds.map(seed => noise(seed, 1000)))
    const bench = await syncBench()
    await bench.feed.publish({ version: '1', content: { a: chunks(1, 2) }, chunkSize: 1000 })
    await bench.sync()
    const update = { a: chunks(1, 3, 4, 5, 6, 2) }
    await bench.feed.publish({ version: '2', content: update, chunkSize: 1000 })
    bench.feed.requests = []
    bench.feed.faults.spoil = () => (bench.feed.requests.length === 1 ? 'stall' : 'cut')
    const running = bench.sync()
    const chunksOnDisk = async () =>
      Object.keys(await bench.files()).filter(path => /^\.qzchunks\/\w+$/.test(path))
    await expect.poll(chunksOnDisk).toHaveLength(2)
    bench.server.breakConnections()
    await expect(running).rejects.toThrow('failed after 4 tries')
    bench.feed.faults = {}
    expect(await bench.sync()).toMatchObject({ ok: true })
    const ranges = bench.feed.requests.map(({ range }) => range)
    expect(ranges.slice(0, 2)).toEqual(['bytes=1000-4999', 'bytes=3000-4999'])
    // The whole file would be far more than its missing chunks.
    expect(ranges.slice(0, 4)).not.toContain(undefined)
    expect(await bench.files()).toEqual(textTree(update))
  })
})

function makeVersions() {
  const paks = (...seeds: number[]) => Buffer.concat(seeds.map(n => noise(n, chunkSize)))
  const small = (from: number, to: number, edition: string) =>
    Object.fromEntries(
      Array.from({ length: to - from }, (_, i) => [
        `Content/small/${from + i}`,
        `${from + i} ${(from + i) % 5 === 0 ? edition : ''}`,
      ]),
    )
  const moved = noise(90, 30_000)
  const versions: Record<string, Record<string, string | Buffer>> = {
    '1.0': {
      'Game.sh': 'one',
      'a.pak': paks(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15),
      'b.pak': paks(20, 21, 22, 23, 24),
      'old/moved': moved,
      kind: 'a file',
      ...small(0, 300, 'one'),
    },
    '1.1': {
      'Game.sh': 'two',
      'a.pak': paks(1, 2, 30, 4, 31, 32, 7, 8, 20, 9, 10, 12, 13, 33, 15),
      'b.pak': paks(24, 23, 22, 40),
      'new/moved': moved,
      'kind/inner': 'now a folder',
      ...small(50, 350, 'two'),
    },
    '2.0': {
      'Game.sh': 'one',
      'a.pak': paks(50, 51, 2, 3, 52, 53),
      'c.pak': paks(20, 21, 22, 23, 24),
      'b.pak': moved,
      ...small(0, 350, 'three'),
    },
  }
  return versions
}

function pickFaults(pick: <T>(choices: readonly T[]) => T, random: () => number): FeedFaults {
  const spoilt = new Set<string>()
  const share = pick([0, 0.1])
  return {
    ranges: pick([undefined, undefined, 'single', 'none']),
    gzip: pick([false, false, true]),
    spoil: sha256 => {
      if (spoilt.has(sha256) || random() >= share) return
      spoilt.add(sha256)
      return pick(['cut', 'corrupt'])
    },
  }
}

async function bundleChild(folder: string) {
  await build({
    configFile: false,
    logLevel: 'silent',
    plugins: [threadPrograms()],
    build: {
      ssr: join(import.meta.dirname, 'sync-child.fixture.ts'),
      outDir: folder,
      target: 'node20',
      rolldownOptions: { output: { entryFileNames: 'child.mjs' } },
    },
  })
  return join(folder, 'child.mjs')
}

type Outcome = 'killed' | SyncResult | { error: string }

const fullDiskProgram = join(import.meta.dirname, 'full-disk.fixture.cjs')

/** Runs a sync in its own process, which may be killed after it began to work. */
function runChild(
  program: string,
  args: string[],
  { killWhen, diskSpace }: { killWhen?: () => Promise<unknown>; diskSpace?: number },
): Promise<{ outcome: Outcome; workMs: number }> {
  return new Promise((resolve, reject) => {
    const child = fork(program, args, {
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      execArgv: diskSpace === undefined ? [] : ['--require', fullDiskProgram],
      env: { ...process.env, FULL_DISK_AFTER: String(diskSpace) },
    })
    let outcome: Outcome = 'killed'
    let started = performance.now()
    child.on('message', (message: 'started' | SyncResult | { error: string }) => {
      if (message !== 'started') {
        outcome = message
        return
      }
      started = performance.now()
      killWhen?.().then(() => child.kill('SIGKILL'))
    })
    child.on('error', reject)
    child.on('exit', () => resolve({ outcome, workMs: performance.now() - started }))
  })
}

function dice(state: number) {
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}
