import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach } from 'vitest'
import type { SyncProgress } from '../../bridge/types/sync'
import { FeedServer, listen } from '../../dev/feed-server'
import { gameFeedSource } from './content-source'
import { syncContent } from './sync-content'

/** A feed on loopback and an install folder that syncs from it. */
export async function syncBench() {
  const folder = await mkdtemp(join(tmpdir(), 'sync-'))
  const installDir = join(folder, 'game')
  const feed = new FeedServer()
  const server = await listen(feed)
  cleanUps.push(async () => {
    await server.close()
    await rm(folder, { recursive: true, force: true })
  })
  const source = gameFeedSource({ feedUrl: `${server.url}//`, platform: 'Linux', channel: 'prod' })
  const events: SyncProgress[] = []
  return {
    folder,
    installDir,
    feed,
    server,
    source,
    events,
    sync: (signal = new AbortController().signal, onProgress?: (event: SyncProgress) => void) =>
      syncContent(source, {
        installDir,
        signal,
        retryBaseMs: 5,
        onProgress: event => {
          events.push(event)
          onProgress?.(event)
        },
      }),
    files: () => readTree(installDir),
    write: async (path: string, content: string | Buffer) => {
      await mkdir(dirname(join(installDir, path)), { recursive: true })
      await writeFile(join(installDir, path), content)
    },
  }
}

const cleanUps: (() => Promise<void>)[] = []
afterEach(async () => {
  for (const cleanUp of cleanUps.splice(0)) await cleanUp()
})

/** The content of every file in a folder by its path, but for what the sync keeps there. */
export async function readTree(folder: string, inside = ''): Promise<Record<string, string>> {
  const tree: Record<string, string> = {}
  // Folder by folder: asked for all at once, newer versions of Node follow links.
  const entries = await readdir(join(folder, inside), { withFileTypes: true }).catch(() => [])
  for (const entry of entries) {
    const path = inside + entry.name
    if (entry.isDirectory()) Object.assign(tree, await readTree(folder, `${path}/`))
    else if (entry.isFile() && path !== '.qzmanifest.json') {
      tree[path] = await readFile(join(folder, path), 'latin1')
    }
  }
  return tree
}

/** Bytes that look random but are the same for the same seed. */
export function noise(seed: number, size: number): Buffer {
  const bytes = Buffer.alloc(size)
  let state = seed * 2654435761 + 1
  for (let i = 0; i < size; i++) {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    bytes[i] = state >>> 24
  }
  return bytes
}

export function textTree(content: Record<string, string | Buffer>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(content).map(([path, bytes]) => [path, Buffer.from(bytes).toString('latin1')]),
  )
}
