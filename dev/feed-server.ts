import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { open, readdir, readFile, stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGzip } from 'node:zlib'
import { listenOnLoopback } from './listen-on-loopback'

/**
 * A game content feed for development and tests: makes versions from a folder or from given
 * content and serves them, on request as badly as real stores do.
 */

/** Where the bytes of a blob are: in memory, or a stretch of a file. */
type Blob = { size: number } & ({ bytes: Buffer } | { file: string; start: number })

type FeedManifestFile = {
  path: string
  sha256: string
  size: number
  mode?: number
  chunks?: { sha256: string; size: number }[]
  bundle?: { sha256: string; offset: number }
}

type BundleInfo = { sha256: string; files: number; size: number }

export type FeedManifest = {
  version: string
  entrypoint?: string
  files: FeedManifestFile[]
  bundles?: BundleInfo[]
}

export type FeedVersion = {
  version: string
  /** A folder with the version's files, or their content by path. */
  content: string | Record<string, string | Buffer>
  entrypoint?: string
  /** Files above this size are listed with chunks of it. */
  chunkSize?: number
  /** Files up to this size go into bundles. */
  bundleFilesUpTo?: number
  modes?: Record<string, number>
}

type Spoiling = 'cut' | 'stall' | 'corrupt'

export type FeedFaults = {
  ranges?: 'single' | 'none'
  /** Compresses every blob, asked or not. */
  gzip?: boolean
  /** Spoils the answer for a blob: breaks off or falls silent half-way, or flips a byte. */
  spoil?: (sha256: string) => Spoiling | undefined
}

const platforms = ['Windows', 'Mac', 'Linux']
const largestBundle = 32 * 1024 * 1024

const hashOf = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

export class FeedServer {
  faults: FeedFaults = {}
  /** Every blob request since the list was last emptied. */
  requests: { sha256: string; range: string | undefined; sent: number }[] = []
  #blobs = new Map<string, Blob>()
  /** Where small content stands in a bundle, by hash. */
  #bundled = new Map<string, { info: BundleInfo; offset: number }>()
  #documents = new Map<string, string>()

  /** Adds a version for every platform and points the channel to it. */
  async publish(version: FeedVersion, channel: 'latest' | 'dev' = 'latest'): Promise<FeedManifest> {
    const manifest = await this.#describe(version)
    for (const platform of platforms) {
      const folder = `/game-manifests/${platform}`
      this.#documents.set(`${folder}/${manifest.version}.json`, JSON.stringify(manifest))
    }
    this.pointTo(manifest.version, channel)
    return manifest
  }

  pointTo(version: string, channel: 'latest' | 'dev' = 'latest') {
    for (const platform of platforms) {
      const pointer = `/game-manifests/${platform}/${channel}.json`
      this.#documents.set(pointer, JSON.stringify({ version }))
    }
  }

  /** Answers a request whose path, below the feed's address, is given. */
  async handle(request: IncomingMessage, response: ServerResponse, path = request.url ?? '/') {
    const document = this.#documents.get(path)
    if (document !== undefined) {
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(document)
      return
    }
    const sha256 = /^\/game-blobs\/([^/]+)$/.exec(path)?.[1] ?? ''
    const blob = this.#blobs.get(sha256)
    if (blob) await this.#sendBlob(request, response, sha256, blob)
    else response.writeHead(404, { 'Content-Type': 'text/plain' }).end(`No ${path} in this feed`)
  }

  async #describe(version: FeedVersion): Promise<FeedManifest> {
    const { content, chunkSize = 1024 * 1024, bundleFilesUpTo = 0 } = version
    const files: FeedManifestFile[] = []
    const bundles = new Map<string, BundleInfo>()
    let small: { file: FeedManifestFile; bytes: Buffer }[] = []
    const closeBundle = () => {
      if (small.length === 0) return
      const bytes = Buffer.concat(small.map(entry => entry.bytes))
      const sha256 = hashOf(bytes)
      const info = { sha256, files: small.length, size: bytes.length }
      let offset = 0
      for (const { file } of small) {
        file.bundle = { sha256, offset }
        this.#bundled.set(file.sha256, { info, offset })
        offset += file.size
      }
      this.#blobs.set(sha256, { bytes, size: bytes.length })
      bundles.set(sha256, info)
      small = []
    }

    let bundled = 0
    const paths = typeof content === 'string' ? await listFiles(content) : Object.keys(content)
    for (const path of paths) {
      const source = typeof content === 'string' ? join(content, path) : Buffer.from(content[path]!)
      const file = await this.#addFile(path, source, chunkSize)
      const mode = version.modes?.[path]
      if (mode !== undefined) file.mode = mode
      files.push(file)
      if (file.size > bundleFilesUpTo || bundleFilesUpTo === 0) continue
      // Content of earlier versions stays where it is, so an update's bundles hold what is new.
      const known = this.#bundled.get(file.sha256)
      if (known) {
        file.bundle = { sha256: known.info.sha256, offset: known.offset }
        bundles.set(known.info.sha256, known.info)
        continue
      }
      if (bundled + file.size > largestBundle) {
        closeBundle()
        bundled = 0
      }
      small.push({ file, bytes: typeof source === 'string' ? await readFile(source) : source })
      bundled += file.size
    }
    closeBundle()
    return {
      version: version.version,
      ...(version.entrypoint && { entrypoint: version.entrypoint }),
      files,
      ...(bundles.size > 0 && { bundles: [...bundles.values()] }),
    }
  }

  async #addFile(path: string, source: string | Buffer, chunkSize: number) {
    const whole = createHash('sha256')
    const chunks: { sha256: string; size: number }[] = []
    let size = 0
    for await (const bytes of readChunks(source, chunkSize)) {
      whole.update(bytes)
      const sha256 = hashOf(bytes)
      const place =
        typeof source === 'string' ? { file: source, start: size } : { bytes: Buffer.from(bytes) }
      this.#blobs.set(sha256, { ...place, size: bytes.length })
      chunks.push({ sha256, size: bytes.length })
      size += bytes.length
    }
    const sha256 = whole.digest('hex')
    const place = typeof source === 'string' ? { file: source, start: 0 } : { bytes: source }
    this.#blobs.set(sha256, { ...place, size })
    const file: FeedManifestFile = { path, sha256, size }
    if (chunks.length > 1) file.chunks = chunks
    return file
  }

  async #sendBlob(request: IncomingMessage, response: ServerResponse, sha256: string, blob: Blob) {
    const range = request.headers.range
    const record = { sha256, range, sent: 0 }
    this.requests.push(record)
    const ranges = this.#servedRanges(range, blob.size)
    const headers: Record<string, string | number> = {}
    const parts: Blob[] = []
    if (!ranges) {
      parts.push(blob)
    } else if (ranges.length === 1) {
      const [first, last] = ranges[0]!
      headers['Content-Range'] = `bytes ${first}-${last}/${blob.size}`
      parts.push(stretch(blob, first, last))
    } else {
      const boundary = 'feed-part'
      headers['Content-Type'] = `multipart/byteranges; boundary=${boundary}`
      for (const [first, last] of ranges) {
        const head = `\r\n--${boundary}\r\nContent-Range: bytes ${first}-${last}/${blob.size}\r\n\r\n`
        parts.push(textBlob(head), stretch(blob, first, last))
      }
      parts.push(textBlob(`\r\n--${boundary}--\r\n`))
    }
    const size = parts.reduce((sum, part) => sum + part.size, 0)
    if (this.faults.gzip) headers['Content-Encoding'] = 'gzip'
    else headers['Content-Length'] = size
    response.writeHead(ranges ? 206 : 200, headers)

    const spoil = this.faults.spoil?.(sha256)
    const body = spoiled(bytesOf(parts), size, spoil, count => {
      record.sent += count
    })
    const sending = this.faults.gzip
      ? pipeline(body, createGzip({ level: 1 }), response)
      : pipeline(body, response)
    // A client may leave at any time, and a cut answer ends its connection.
    await sending.catch(() => response.destroy())
  }

  #servedRanges(header: string | undefined, size: number): [number, number][] | undefined {
    if (!header || this.faults.ranges === 'none') return
    const ranges = [...header.matchAll(/(\d+)-(\d+)/g)].map(
      match => [Number(match[1]), Math.min(Number(match[2]), size - 1)] as [number, number],
    )
    return this.faults.ranges === 'single' && ranges.length > 1 ? undefined : ranges
  }
}

/** Serves a feed alone on a free loopback port. */
export async function listen(feed: FeedServer) {
  const server = createServer((request, response) => void feed.handle(request, response))
  const url = await listenOnLoopback(server)
  return {
    url,
    breakConnections: () => server.closeAllConnections(),
    close: () => {
      server.closeAllConnections()
      return new Promise(resolve => server.close(resolve))
    },
  }
}

async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  return entries
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .map(path => path.replaceAll('\\', '/'))
    .sort()
}

async function* readChunks(source: string | Buffer, chunkSize: number): AsyncGenerator<Buffer> {
  if (typeof source !== 'string') {
    for (let start = 0; start < source.length; start += chunkSize) {
      yield source.subarray(start, start + chunkSize)
    }
    return
  }
  const { size } = await stat(source)
  const handle = await open(source)
  try {
    const buffer = Buffer.alloc(Math.min(chunkSize, size))
    for (let start = 0; start < size; start += chunkSize) {
      const { bytesRead } = await handle.read(buffer, 0, buffer.length, start)
      yield buffer.subarray(0, bytesRead)
    }
  } finally {
    await handle.close()
  }
}

function textBlob(text: string): Blob {
  const bytes = Buffer.from(text)
  return { bytes, size: bytes.length }
}

function stretch(blob: Blob, first: number, last: number): Blob {
  const size = last - first + 1
  return 'bytes' in blob
    ? { bytes: blob.bytes.subarray(first, last + 1), size }
    : { file: blob.file, start: blob.start + first, size }
}

async function* bytesOf(parts: Blob[]): AsyncGenerator<Buffer> {
  for (const part of parts) {
    if ('bytes' in part) yield part.bytes
    else if (part.size > 0) {
      const end = part.start + part.size - 1
      yield* createReadStream(part.file, { start: part.start, end, highWaterMark: 1024 * 1024 })
    }
  }
}

async function* spoiled(
  pieces: AsyncIterable<Buffer>,
  size: number,
  fault: Spoiling | undefined,
  onSent: (count: number) => void,
): AsyncGenerator<Buffer> {
  const place = Math.floor(size / 2)
  let sent = 0
  for await (let piece of pieces) {
    if (fault && sent <= place && place < sent + piece.length) {
      if (fault !== 'corrupt') {
        yield piece.subarray(0, place - sent)
        if (fault === 'stall') await new Promise(() => {})
        throw new Error('cut')
      }
      piece = Buffer.from(piece)
      piece[place - sent]! ^= 0xff
    }
    sent += piece.length
    onSent(piece.length)
    yield piece
  }
}
