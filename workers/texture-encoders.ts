/** Shares pictures out among the workers that pack them, each of which takes one at a time. */
import type { EncodedTexture } from '../ui/assets/convert/converter-ports'
import type { TextureJob, TextureReply } from './encode-texture'

type Waiting = {
  job: TextureJob
  resolve(texture: EncodedTexture): void
  reject(error: Error): void
}

export class TextureEncoders {
  readonly #waiting: Waiting[] = []
  readonly #free: MessagePort[] = []

  /** Where pictures are packed. Until there is such a place they wait. */
  add(places: readonly MessagePort[]): void {
    this.#free.push(...places)
    for (const _ of places) this.#next()
  }

  encode(job: TextureJob): Promise<EncodedTexture> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ job, resolve, reject })
      this.#next()
    })
  }

  #next(): void {
    const place = this.#waiting.length > 0 && this.#free.pop()
    if (!place) return
    const { job, resolve, reject } = this.#waiting.shift()!
    place.onmessage = ({ data }: MessageEvent<TextureReply>) => {
      this.#free.push(place)
      if ('error' in data) reject(new Error(data.error))
      else resolve(data)
      this.#next()
    }
    place.postMessage(job)
  }
}
