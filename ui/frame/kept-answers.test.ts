import 'fake-indexeddb/auto'
import { afterEach, expect, test, vi } from 'vitest'
import { catchUpMs, keptAnswer } from './kept-answers'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

test('an answer is found again for the same program and content alone, and the latest are kept', async () => {
  vi.stubEnv('PROD', true)
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  const ask = (program: string, content: string | Blob) => keptAnswer(program, ['asked', content])
  const keep = async (content: string) => {
    const keeping = (await ask('a.js', content)).keep(`answer to ${content}`)
    // fake-indexeddb works by timers, too.
    const ticking = setInterval(() => vi.advanceTimersByTime(catchUpMs), 1)
    await keeping
    clearInterval(ticking)
  }
  await keep('1')
  expect((await ask('a.js', new Blob(['1']))).text).toBe('answer to 1')
  expect((await ask('b.js', '1')).text).toBeUndefined()
  expect((await ask('a.js', '2')).text).toBeUndefined()
  for (let course = 2; course < 20; course++) await keep(String(course))
  expect((await ask('a.js', '1')).text).toBeUndefined()
  expect((await ask('a.js', '19')).text).toBe('answer to 19')
})
