/**
 * Answers from outside whose headers the host changes. A browser decides by the old headers what it caches. So
 * these answers pass through the host, which caches those that never change.
 */
import { createHash } from 'node:crypto'
import { mkdir, open, rename, rm, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { sweepOldFiles } from '../../files/sweep-old-files'
import { sweepUnfinishedWrites } from '../../files/sweep-unfinished-writes'
import type { ResponseHeaderHook } from '../desktop-shell'

const unusedAge = 60 * 24 * 60 * 60 * 1000

export type OutsideAnswers = (
  url: string,
  requestHeaders: Headers,
  signal: AbortSignal,
) => Promise<Response>

/** Kept as one file: a line of JSON with this, then the body. */
interface KeptHead {
  status: number
  headers: [string, string][]
}

export function createOutsideAnswers(folder: string, hooks: ResponseHeaderHook[]): OutsideAnswers {
  sweepOldFiles(folder, unusedAge)
  sweepUnfinishedWrites(folder)
  let writes = 0

  /**
   * Passes a body on while it is written; only a complete one is kept. Takes the whole answer,
   * since an answer that is let go before its body is read empties that body.
   */
  async function* keeping(answered: Response, path: string, head: KeptHead) {
    const temporary = `${path}.${process.pid}-${++writes}.tmp`
    const file = await mkdir(folder, { recursive: true })
      .then(() => open(temporary, 'w'))
      .catch(() => undefined)
    let sound = file !== undefined
    const write = async (bytes: Uint8Array) => {
      if (sound) await file?.writeFile(bytes).catch(() => (sound = false))
    }
    let complete = false
    try {
      await write(Buffer.from(`${JSON.stringify(head)}\n`))
      for await (const chunk of answered.body as unknown as AsyncIterable<Uint8Array>) {
        await write(chunk)
        yield chunk
      }
      complete = true
    } finally {
      await file?.close().catch(() => {})
      if (complete && sound) await rename(temporary, path).catch(() => (sound = false))
      if (!complete || !sound) await rm(temporary, { force: true }).catch(() => {})
    }
  }

  return async (url, requestHeaders, signal) => {
    const range = requestHeaders.get('range') ?? ''
    const origin = requestHeaders.get('origin') ?? ''
    const key = createHash('sha256').update(`${url}\n${range}\n${origin}`).digest('hex')
    const path = join(folder, key)
    const kept = await readKept(path)
    if (kept) return kept

    const forwarded = new Headers(requestHeaders)
    for (const name of ['host', 'connection', 'accept-encoding', 'if-none-match']) {
      forwarded.delete(name)
    }
    if (range) forwarded.set('accept-encoding', 'identity')
    const answered = await fetch(url, { headers: forwarded, signal })
    let headers: [string, string][] = [...answered.headers]
    for (const hook of hooks) {
      if (!new URL(url).pathname.includes(hook.pathIncludes)) continue
      headers = hook.rewrite({ url, status: answered.status, headers })
    }
    // The body arrives decoded, so its old length and encoding no longer hold.
    const encoded = answered.headers.has('content-encoding')
    const outdated = ['content-encoding', 'transfer-encoding', 'connection', 'keep-alive']
    if (encoded) outdated.push('content-length')
    const head: KeptHead = {
      status: answered.status,
      headers: headers.filter(([name]) => !outdated.includes(name.toLowerCase())),
    }
    const unchanging = head.headers.some(
      ([name, value]) => name.toLowerCase() === 'cache-control' && /\bimmutable\b/i.test(value),
    )
    if (!answered.body || !unchanging) return new Response(answered.body, head)
    const body = keeping(answered, path, head)
    return new Response(Readable.toWeb(Readable.from(body, { objectMode: false })) as never, head)
  }
}

async function readKept(path: string): Promise<Response | undefined> {
  const file = await open(path).catch(() => undefined)
  if (!file) return undefined
  try {
    const start = Buffer.alloc(16_384)
    const { bytesRead } = await file.read(start, 0, start.length, 0)
    const end = start.subarray(0, bytesRead).indexOf('\n')
    const head = JSON.parse(start.toString('utf8', 0, end)) as KeptHead
    // The time of the last use decides how long it stays.
    utimes(path, new Date(), new Date()).catch(() => {})
    const body = file.createReadStream({ start: end + 1 })
    return new Response(Readable.toWeb(body) as never, head)
  } catch {
    await file.close()
    return undefined
  }
}
