import fc from 'fast-check'
import { expect, test } from 'vitest'
import { createWireReader, createWireSender } from './wire'

function connected() {
  const received: unknown[] = []
  const read = createWireReader(message => received.push(message))
  const frames: (string | Uint8Array)[] = []
  const send = createWireSender({
    send: data => {
      frames.push(data)
      read(data)
    },
    drained: () => new Promise(resolve => setTimeout(resolve)),
  })
  const settled = async (count: number) => {
    while (received.length < count) await new Promise(resolve => setTimeout(resolve))
    return received
  }
  return { send, settled, frames }
}

test('values arrive as they were sent', async () => {
  const bytes = fc.uint8Array({ maxLength: 20 }).map(array => new Uint8Array(array))
  const leaf = fc.oneof(bytes, fc.constant(undefined), fc.double(), fc.string(), fc.constant(null))
  const value = fc.letrec(tie => ({
    value: fc.oneof(
      { maxDepth: 4 },
      leaf,
      fc.array(tie('value'), { maxLength: 4 }),
      fc.dictionary(fc.oneof(fc.constantFrom('$', 'index'), fc.string()), tie('value'), {
        noNullPrototype: true,
        maxKeys: 4,
      }),
    ),
  })).value
  await fc.assert(
    fc.asyncProperty(value, async sent => {
      const { send, settled } = connected()
      send(sent)
      expect((await settled(1))[0]).toStrictEqual(sent)
    }),
    { numRuns: 300 },
  )
})

test('a large array crosses in small frames, and later messages wait for it', async () => {
  const { send, settled, frames } = connected()
  const large = new Uint8Array(20_000_000).map((_, i) => i % 251)
  send({ large, empty: new Uint8Array(0), tail: new Uint8Array([1, 2]) })
  send('after')
  const [first, second] = await settled(2)
  expect(Buffer.compare((first as { large: Uint8Array }).large, large)).toBe(0)
  expect(first).toMatchObject({ empty: new Uint8Array(0), tail: new Uint8Array([1, 2]) })
  expect(second).toBe('after')
  expect(Math.max(...frames.map(frame => frame.length))).toBeLessThanOrEqual(8 * 1024 * 1024)
})
