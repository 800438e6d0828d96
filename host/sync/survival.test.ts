import { fork } from 'node:child_process'
import { join } from 'node:path'
import { build } from 'vite'
import { expect, test, vi } from 'vitest'
import type { SyncResult } from '../../bridge/types/sync'
import type { FeedFaults } from '../../dev/feed-server'
import { threadPrograms } from '../../scripts/thread-program.mjs'
import { noise, syncBench, textTree } from './sync.fixture'

/**
 * Kills installs, updates and roll-backs at random moments, under every fault a feed or a disk can
 * have, and lets one finish now and then. Whatever happened before, the folder then holds the
 * version's bytes and the player's own files.
 */
const seed = 20_240_611
const rounds = 24
const chunkSize = 20_000

test('an install survives being killed at any moment', { timeout: 300_000 }, async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const bench = await syncBench()
  const program = await bundleChild(join(bench.folder, 'program'))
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
        : { killAfterMs: finishes ? undefined : random() * 0.5 * longest },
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

/** Runs a sync in its own process, which dies the given time after it began to work. */
function runChild(
  program: string,
  args: string[],
  { killAfterMs, diskSpace }: { killAfterMs?: number; diskSpace?: number },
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
      if (killAfterMs !== undefined) setTimeout(() => child.kill('SIGKILL'), killAfterMs)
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
