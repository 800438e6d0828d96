/** A few workers that pack pictures side by side, since one picture keeps a worker busy for long. */
import type { EncodedTexture } from '../ui/assets/convert/converter-ports'
import type { TextureJob, TextureReply } from './encode-texture'

type Waiting = {
  job: TextureJob
  resolve(texture: EncodedTexture): void
  reject(error: Error): void
}

const mostWorkers = Math.max(1, Math.min(4, Math.floor(navigator.hardwareConcurrency / 2)))

/** Each holds much memory, so none stays long without work. */
const restMs = 20_000

export class TextureEncoders {
  readonly #waiting: Waiting[] = []
  readonly #resting = new Map<Worker, ReturnType<typeof setTimeout>>()
  #started = 0

  encode(job: TextureJob): Promise<EncodedTexture> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ job, resolve, reject })
      this.#next()
    })
  }

  #next(): void {
    if (this.#waiting.length === 0) return
    const worker = this.#free()
    if (!worker) return
    const { job, resolve, reject } = this.#waiting.shift()!
    worker.onmessage = ({ data }: MessageEvent<TextureReply>) => {
      const rest = setTimeout(() => this.#end(worker), restMs)
      this.#resting.set(worker, rest)
      if ('error' in data) reject(new Error(data.error))
      else resolve(data)
      this.#next()
    }
    worker.onerror = ({ message }) => {
      this.#end(worker)
      reject(new Error(message || 'a picture took too much memory'))
      this.#next()
    }
    worker.postMessage(job)
  }

  #free(): Worker | undefined {
    const [resting] = this.#resting.keys()
    if (resting) {
      clearTimeout(this.#resting.get(resting))
      this.#resting.delete(resting)
      return resting
    }
    if (this.#started >= mostWorkers) return undefined
    this.#started++
    return new Worker(new URL('./encode-texture.ts', import.meta.url), { type: 'module' })
  }

  #end(worker: Worker): void {
    worker.terminate()
    this.#resting.delete(worker)
    this.#started--
  }
}
