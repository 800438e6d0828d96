import { execFileSync, fork } from 'node:child_process'
import { createHash, randomFillSync } from 'node:crypto'
import {
  closeSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { FeedServer, listen } from '../dev/feed-server'
import { type ContentSource, gameFeedSource } from '../host/sync/content-source'
import { syncContent } from '../host/sync/sync-content'
import type { Figure } from './figure'

/**
 * Installs a game of 2 GB from a feed on loopback and then an update of 5 % of it, each beside the
 * time that one thread takes to read, hash, write and replace the same files without any feed. The
 * feed, the sync and the floor are processes of their own.
 */

const megabyte = 1024 * 1024
const largeFiles = 8
const largeSize = 225 * megabyte
const smallFiles = 5000
const smallSize = 40 * 1024
const rounds = 2
/** One process would be slower at sending than the sync at receiving. */
const feedProcesses = 3

type Measured = { ms: number; text: string }

export async function run(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'install-bench-'))
  const feeds = Array.from({ length: feedProcesses }, () => startRole('feed', folder))
  try {
    const changed = makeVersions(folder)
    const feedUrls = await Promise.all(feeds.map(feed => feed.answer<string>()))
    const installDir = join(folder, 'game')
    const all = listFiles(join(folder, '1'))
    const best = { install: [] as Measured[], update: [] as Measured[] }
    const floors = { install: [] as number[], update: [] as number[] }
    for (let round = 0; round < rounds; round++) {
      floors.install.push(await measureFloor(folder, '1', all))
      floors.update.push(await measureFloor(folder, '2', changed))
      rmSync(join(folder, 'floor'), { recursive: true })
      const host = startRole('sync', feedUrls.join(), installDir)
      for (const [name, version] of [
        ['install', '1'],
        ['update', '2'],
      ] as const) {
        await Promise.all(feeds.map(feed => feed.ask(version)))
        settle(folder)
        best[name].push(await host.ask<Measured>('sync'))
      }
      host.stop()
      rmSync(installDir, { recursive: true })
    }
    const figures: Figure[] = []
    for (const name of ['install', 'update'] as const) {
      const { ms, text } = best[name].sort((a, b) => a.ms - b.ms)[0]!
      const floor = Math.min(...floors[name])
      console.log(
        `${name}: ${ms.toFixed(0)} ms, floor ${floor.toFixed(0)} ms, ` +
          `ratio ${(ms / floor).toFixed(2)}; ${text}`,
      )
      figures.push({ what: name, value: ms / floor, aim: 1.3, unit: 'times the floor' })
    }
    return figures
  } finally {
    for (const feed of feeds) feed.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Writes both versions and answers the files that the second one changes. */
function makeVersions(folder: string): string[] {
  const changed: string[] = []
  const block = Buffer.alloc(megabyte)
  const write = (path: string, size: number) => {
    mkdirSync(dirname(path), { recursive: true })
    const file = openSync(path, 'w')
    for (let left = size; left > 0; left -= megabyte) {
      writeSync(file, randomFillSync(block), 0, Math.min(left, megabyte))
    }
    closeSync(file)
  }
  for (let i = 0; i < largeFiles; i++) write(join(folder, '1', `Paks/${i}.pak`), largeSize)
  for (let i = 0; i < smallFiles; i++) {
    write(join(folder, '1', `Content/${i % 50}/${i}.bin`), smallSize)
  }

  for (const path of listFiles(join(folder, '1'))) {
    const from = join(folder, '1', path)
    const to = join(folder, '2', path)
    mkdirSync(dirname(to), { recursive: true })
    const isSmall = path.startsWith('Content')
    if (path !== 'Paks/0.pak' && !(isSmall && changed.length < smallFiles / 20)) {
      linkSync(from, to)
      continue
    }
    changed.push(path)
    if (isSmall) {
      write(to, smallSize)
      continue
    }
    // Two fifths of one large file, in stretches.
    const bytes = readFileSync(from)
    for (let start = 0; start < bytes.length; start += 10 * megabyte) {
      randomFillSync(bytes, start, Math.min(4 * megabyte, bytes.length - start))
    }
    writeFileSync(to, bytes)
  }
  return changed
}

function listFiles(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name).slice(folder.length + 1))
}

async function measureFloor(folder: string, version: string, files: string[]) {
  writeFileSync(join(folder, 'files.json'), JSON.stringify(files))
  settle(folder)
  const floor = startRole('floor', join(folder, version), join(folder, 'floor'))
  return floor.answer<number>()
}

// --- The other processes ---

/**
 * Gives every measurement the same start: nothing on its way to the disk, and memory for its files
 * that was in use a moment ago, because a virtual machine is slow to hand out any other.
 */
function settle(folder: string) {
  if (process.platform !== 'win32') execFileSync('sync')
  const path = join(folder, 'warm-up')
  const file = openSync(path, 'w')
  const block = Buffer.alloc(megabyte)
  for (let i = 0; i < largeFiles * largeSize + smallFiles * smallSize; i += megabyte) {
    writeSync(file, block)
  }
  closeSync(file)
  rmSync(path)
}

function startRole(...args: string[]) {
  const child = fork(import.meta.filename, args, { env: { ...process.env, INSTALL_BENCH: '1' } })
  const answer = <T>() =>
    new Promise<T>((resolve, reject) => {
      child.once('message', message => resolve(message as T))
      child.once('exit', () => reject(new Error(`the ${args[0]} process ended early`)))
    })
  return {
    answer,
    ask: <T>(message: string) => {
      const answered = answer<T>()
      child.send(message)
      return answered
    },
    stop: () => child.kill(),
  }
}

async function serveFeed(folder: string) {
  const feed = new FeedServer()
  const { url } = await listen(feed)
  const published = new Set<string>()
  process.on('message', async (version: string) => {
    const bundleFilesUpTo = 64 * 1024
    if (published.has(version)) feed.pointTo(version)
    else await feed.publish({ version, content: join(folder, version), bundleFilesUpTo })
    published.add(version)
    process.send?.('published')
  })
  process.send?.(url)
}

/** Syncs whenever asked, as the host does in its long life. */
function serveSyncs(feedUrls: string, installDir: string) {
  const source = spreadSource(feedUrls.split(','))
  process.on('message', async () => process.send?.(await measureSync(source, installDir)))
}

async function measureSync(source: ContentSource, installDir: string): Promise<Measured> {
  const delay = monitorEventLoopDelay({ resolution: 5 })
  const readBefore = bytesRead()
  delay.enable()
  const start = performance.now()
  const { bytesDownloaded } = await syncContent(source, {
    installDir,
    signal: new AbortController().signal,
    onProgress: () => {},
  })
  const ms = performance.now() - start
  const facts = [
    `${toMegabytes(bytesDownloaded)} MB fetched`,
    `${toMegabytes(process.resourceUsage().maxRSS * 1024)} MB peak memory`,
    `event loop held up for ${(delay.max / 1e6).toFixed(0)} ms at most`,
  ]
  // The count includes what came over the network.
  const read = bytesRead() - readBefore - bytesDownloaded
  if (read > 0) facts.splice(1, 0, `${toMegabytes(read)} MB read from disk`)
  return { ms, text: facts.join(', ') }
}

/** Only Linux counts them. */
function bytesRead() {
  if (process.platform !== 'linux') return 0
  return Number(/rchar: (\d+)/.exec(readFileSync('/proc/self/io', 'utf8'))?.[1])
}

/** Takes the blobs from all feeds in turn. */
function spreadSource(feedUrls: string[]): ContentSource {
  const sources = feedUrls.map(feedUrl =>
    gameFeedSource({ feedUrl, platform: 'Linux', channel: 'prod' }),
  )
  let turn = 0
  return {
    fetchManifest: () => sources[0]!.fetchManifest(),
    async blobUrls(hashes) {
      const urls = hashes.map(hash => sources[turn++ % sources.length]!.blobUrls([hash]))
      return Object.assign({}, ...(await Promise.all(urls)))
    },
  }
}

const toMegabytes = (bytes: number) => (bytes / 1e6).toFixed(0)

/**
 * One thread that reads, hashes and writes the files in a row, in large blocks. Like any safe
 * update it renames them into place, which makes some disks take in the whole file at once.
 */
function floor(source: string, target: string) {
  const files: string[] = JSON.parse(readFileSync(join(dirname(target), 'files.json'), 'utf8'))
  const start = performance.now()
  const block = Buffer.alloc(megabyte)
  for (const path of files) {
    const from = openSync(join(source, path), 'r')
    mkdirSync(dirname(join(target, path)), { recursive: true })
    const finished = join(target, path)
    const to = openSync(`${finished}.new`, 'w')
    const hash = createHash('sha256')
    for (let length = readSync(from, block); length > 0; length = readSync(from, block)) {
      hash.update(block.subarray(0, length))
      writeSync(to, block, 0, length)
    }
    hash.digest()
    closeSync(from)
    closeSync(to)
    renameSync(`${finished}.new`, finished)
  }
  process.send?.(performance.now() - start, () => process.exit())
}

if (process.env.INSTALL_BENCH) {
  const [role, first = '', second = ''] = process.argv.slice(2)
  if (role === 'feed') await serveFeed(first)
  else if (role === 'sync') serveSyncs(first, second)
  else if (role === 'floor') floor(first, second)
}
