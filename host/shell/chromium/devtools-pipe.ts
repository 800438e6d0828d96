import type { Readable, Writable } from 'node:stream'

export type DevToolsEvent = { method: string; params: Record<string, unknown>; sessionId?: string }

type Waiting = { resolve(result: unknown): void; reject(error: Error): void }

/** The browser's remote-debugging protocol over two pipes: JSON texts ended by a NUL byte. */
export class DevToolsPipe {
  #next = 1
  #waiting = new Map<number, Waiting>()
  #rest: Buffer[] = []
  #closed = false

  constructor(
    private readonly output: Writable,
    input: Readable,
    private readonly onEvent: (event: DevToolsEvent) => void,
  ) {
    input.on('data', (chunk: Buffer) => this.#read(chunk))
    input.on('close', () => this.#close())
    // The browser may go at any time; its exit is what counts.
    input.on('error', () => this.#close())
    output.on('error', () => this.#close())
  }

  send<T = Record<string, unknown>>(
    method: string,
    params: Record<string, unknown> = {},
    sessionId?: string,
  ): Promise<T> {
    if (this.#closed) return Promise.reject(new Error('The browser has closed.'))
    const id = this.#next++
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    return new Promise<T>((resolve, reject) => {
      this.#waiting.set(id, { resolve: result => resolve(result as T), reject })
    })
  }

  #read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#rest.push(chunk.subarray(start, end))
      const text = Buffer.concat(this.#rest).toString('utf8')
      this.#rest = []
      start = end + 1
      this.#receive(JSON.parse(text))
    }
    if (start < chunk.length) this.#rest.push(chunk.subarray(start))
  }

  #receive(
    message: DevToolsEvent & { id?: number; result?: unknown; error?: { message: string } },
  ): void {
    if (message.id === undefined) {
      this.onEvent(message)
      return
    }
    const waiting = this.#waiting.get(message.id)
    this.#waiting.delete(message.id)
    if (message.error) waiting?.reject(new Error(message.error.message))
    else waiting?.resolve(message.result)
  }

  #close(): void {
    this.#closed = true
    for (const { reject } of this.#waiting.values()) reject(new Error('The browser has closed.'))
    this.#waiting.clear()
  }
}
