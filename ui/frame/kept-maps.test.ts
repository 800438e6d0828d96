import { afterEach, expect, test, vi } from 'vitest'
import { forgetKeptMaps, keptMap } from './kept-maps'

/** As browsers do it, a cache that was deleted goes on for whoever has it open. */
function stubCaches() {
  const named = new Map<string, Map<string, Response>>()
  vi.stubGlobal('caches', {
    async open(name: string) {
      const answers = named.get(name) ?? new Map<string, Response>()
      named.set(name, answers)
      return {
        match: async (key: string) => answers.get(key)?.clone(),
        put: async (key: string, answer: Response) => void answers.set(key, answer),
        keys: async () => [...answers.keys()],
        delete: async (key: string) => answers.delete(key),
      }
    },
    delete: async (name: string) => named.delete(name),
  })
}

afterEach(() => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

test('a map is found again for the same content alone, until the player signs out', async () => {
  vi.stubEnv('PROD', true)
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  stubCaches()
  const map = (of: string) => `map of ${of} `.repeat(20_000)
  const keep = async (content: string) => {
    const { keep } = await keptMap(['a.js', content])
    keep(map(content))
    return () => vi.advanceTimersByTimeAsync(60_000)
  }
  const textOf = async (...from: (string | Blob)[]) => (await keptMap(from)).text
  await (await keep('1'))()
  expect(await textOf('a.js', new Blob(['1']))).toBe(map('1'))
  expect(await textOf('b.js', '1')).toBeUndefined()
  expect(await textOf('a.js', '2')).toBeUndefined()
  for (let course = 2; course < 12; course++) await (await keep(String(course)))()
  expect(await textOf('a.js', '1')).toBeUndefined()
  expect(await textOf('a.js', '11')).toBe(map('11'))

  const atRest = await keep('last')
  await forgetKeptMaps()
  await atRest()
  expect(await textOf('a.js', '11')).toBeUndefined()
  expect(await textOf('a.js', 'last')).toBeUndefined()
})
