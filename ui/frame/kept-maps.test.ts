import { afterEach, expect, test, vi } from 'vitest'
import { forgetKeptMaps, keepMap, keptMap } from './kept-maps'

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
})

test('a map is found again for the same content alone, until the player signs out', async () => {
  vi.stubEnv('PROD', true)
  stubCaches()
  const map = (of: string) => `map of ${of} `.repeat(20_000)
  const keep = (content: string) => keepMap(['a.js', content], new Blob([map(content)]))
  await keep('1')
  expect(await keptMap(['a.js', new Blob(['1'])])).toBe(map('1'))
  expect(await keptMap(['b.js', '1'])).toBeUndefined()
  expect(await keptMap(['a.js', '2'])).toBeUndefined()
  for (let course = 2; course < 12; course++) await keep(String(course))
  expect(await keptMap(['a.js', '1'])).toBeUndefined()
  expect(await keptMap(['a.js', '11'])).toBe(map('11'))
  await forgetKeptMaps()
  expect(await keptMap(['a.js', '11'])).toBeUndefined()
})
