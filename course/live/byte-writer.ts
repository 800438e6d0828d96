/** Whole centimetres, as the game's files have them; 0 for what is no number. */
export const metresToCm = (metres: number) => Math.round(metres * 100) || 0

const firstLength = 65_536

/** Writes little-endian numbers into a store that grows. */
export class ByteWriter {
  #bytes = new Uint8Array(firstLength)
  #view = new DataView(this.#bytes.buffer)
  #length = 0

  u8(value: number) {
    this.#view.setUint8(this.#grow(1), value)
  }
  u32(value: number) {
    this.#view.setUint32(this.#grow(4), value, true)
  }
  i32(value: number) {
    this.#view.setInt32(this.#grow(4), value, true)
  }
  f32(value: number) {
    this.#view.setFloat32(this.#grow(4), value, true)
  }
  f64(value: number) {
    this.#view.setFloat64(this.#grow(8), value, true)
  }
  bytes(bytes: Uint8Array) {
    this.#bytes.set(bytes, this.#grow(bytes.length))
  }
  done(): Uint8Array<ArrayBuffer> {
    return this.#bytes.slice(0, this.#length)
  }

  /** Makes room, and gives where it begins. */
  #grow(length: number): number {
    const start = this.#length
    this.#length += length
    if (this.#length > this.#bytes.length) {
      const bytes = new Uint8Array(Math.max(this.#bytes.length * 2, this.#length))
      bytes.set(this.#bytes)
      this.#bytes = bytes
      this.#view = new DataView(bytes.buffer)
    }
    return start
  }
}

export function joinBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}
