const turned = (value: number, bits: number) => (value << bits) | (value >>> (32 - bits))

/** Tells contents apart. The browser's own digests are not for workers without an origin. */
export function contentKey(bytes: Uint8Array): string {
  const isAligned = bytes.byteOffset % 4 === 0
  const { buffer, byteOffset } = isAligned ? bytes : bytes.slice()
  const words = new Int32Array(buffer, byteOffset, bytes.length >> 2)
  let [a, b] = [1, 2]
  const add = (word: number) => {
    a = Math.imul(turned(a ^ Math.imul(turned(Math.imul(word, 0xcc9e2d51), 15), 0x1b873593), 13), 5)
    b = Math.imul(turned(b ^ Math.imul(turned(Math.imul(word, 0x85ebca6b), 17), 0xc2b2ae35), 19), 9)
    a = (a + 0x6b64) | 0
    b = (b + 0x2d51) | 0
  }
  for (let index = 0; index < words.length; index++) add(words[index]!)
  for (const byte of bytes.subarray(words.length * 4)) add(byte)
  return [a, b, bytes.length].join()
}
