/**
 * How a message crosses between page and host: one text frame with the records,
 * then the byte arrays in binary frames. Byte arrays never pass through text,
 * and no frame is large, so half a gigabyte crosses without a copy of its own.
 */

/** Every member name that begins so is one of the marks below, or escaped. */
const mark = '$'

type Marked =
  | { $: 'undefined' }
  | { $: 'bytes'; index: number }
  | { $: 'number'; value: 'NaN' | 'Infinity' | '-Infinity' | '-0' }
  | { $: 'record'; entries: [string, unknown][] }

export interface WireSocket {
  send(data: string | Uint8Array<ArrayBuffer>): void
  /** Resolves when there is room for another large frame. */
  drained(): Promise<void>
}

const chunkBytes = 8 * 1024 * 1024

function isByteArray(value: unknown): value is Uint8Array<ArrayBuffer> | ArrayBuffer {
  return value instanceof Uint8Array || value instanceof ArrayBuffer
}

function packText(message: unknown): { text: string; bytes: Uint8Array<ArrayBuffer>[] } {
  const bytes: Uint8Array<ArrayBuffer>[] = []
  const pack = (value: unknown): unknown => {
    if (value === undefined) return { $: 'undefined' } satisfies Marked
    if (typeof value === 'number') {
      if (Number.isFinite(value) && !Object.is(value, -0)) return value
      const text = Object.is(value, -0) ? '-0' : (String(value) as 'NaN')
      return { $: 'number', value: text } satisfies Marked
    }
    if (typeof value === 'function' || typeof value === 'symbol' || typeof value === 'bigint') {
      throw new Error(`A ${typeof value} can't be sent between the page and the host.`)
    }
    if (value === null || typeof value !== 'object') return value
    if (isByteArray(value)) {
      bytes.push(value instanceof Uint8Array ? value : new Uint8Array(value))
      return { $: 'bytes', index: bytes.length - 1 } satisfies Marked
    }
    if (Array.isArray(value)) return value.map(pack)
    if (value instanceof Date) return value.toJSON()
    if (Object.hasOwn(value, mark) || Object.hasOwn(value, '__proto__')) {
      const entries = Object.entries(value).map(([k, v]): [string, unknown] => [k, pack(v)])
      return { $: 'record', entries } satisfies Marked
    }
    const packed: Record<string, unknown> = {}
    for (const key of Object.keys(value)) {
      packed[key] = pack((value as Record<string, unknown>)[key])
    }
    return packed
  }
  const body = pack(message)
  return { text: JSON.stringify({ body, sizes: bytes.map(b => b.byteLength) }), bytes }
}

function unpack(value: unknown, bytes: Uint8Array<ArrayBuffer>[]): unknown {
  if (value === null || typeof value !== 'object') return value
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) value[i] = unpack(value[i], bytes)
    return value
  }
  if (Object.hasOwn(value, mark)) {
    const marked = value as Marked
    if (marked.$ === 'undefined') return undefined
    if (marked.$ === 'bytes') return bytes[marked.index]
    if (marked.$ === 'number') return Number(marked.value)
    return Object.fromEntries(marked.entries.map(([k, v]) => [k, unpack(v, bytes)]))
  }
  const record = value as Record<string, unknown>
  for (const key of Object.keys(record)) record[key] = unpack(record[key], bytes)
  return record
}

/** Sends messages whole and in order over one socket. */
export function createWireSender(socket: WireSocket) {
  let last: Promise<void> = Promise.resolve()
  let waiting = 0
  const sendBytes = async (arrays: Uint8Array<ArrayBuffer>[]) => {
    for (const array of arrays) {
      for (let at = 0; at < array.byteLength; at += chunkBytes) {
        socket.send(array.subarray(at, at + chunkBytes))
        await socket.drained()
      }
    }
  }
  return function send(message: unknown): void {
    const { text, bytes } = packText(message)
    // Small messages go out at once, so that nothing waits for a turn of the loop.
    if (waiting === 0 && bytes.length === 0) {
      socket.send(text)
      return
    }
    waiting++
    last = last
      .then(() => {
        socket.send(text)
        return sendBytes(bytes)
      })
      .catch(() => {}) // A closed socket is noticed by whoever owns it.
      .finally(() => {
        waiting--
      })
  }
}

/** Puts frames together again; calls back once for each whole message. */
export function createWireReader(onMessage: (message: unknown) => void) {
  let body: unknown
  let bytes: Uint8Array<ArrayBuffer>[] = []
  let missing = 0
  let filling = 0
  let filled = 0
  const finish = () => {
    const message = unpack(body, bytes)
    body = undefined
    bytes = []
    onMessage(message)
  }
  return function read(frame: string | Uint8Array): void {
    if (typeof frame === 'string') {
      const head = JSON.parse(frame) as { body: unknown; sizes: number[] }
      body = head.body
      bytes = head.sizes.map(size => new Uint8Array(size))
      missing = head.sizes.reduce((sum, size) => sum + size, 0)
      filling = 0
      filled = 0
      if (missing === 0) finish()
      return
    }
    if (frame.byteLength > missing) throw new Error('A bridge message has more bytes than it said.')
    while (bytes[filling]?.byteLength === filled) {
      filling++
      filled = 0
    }
    bytes[filling]?.set(frame, filled)
    filled += frame.byteLength
    missing -= frame.byteLength
    if (missing === 0) finish()
  }
}

export type PageMessage = { id: number; name: string; args: unknown[] }

export type HostMessage =
  | { id: number; answer: unknown }
  | { id: number; failure: string; code?: string }
  | { event: string; payload: unknown }
