import fc from 'fast-check'
import { test, vi } from 'vitest'
import { playOfOne } from './arbitrary-play'
import { play } from './play'

/** `npm run plays` plays others each time, and as long as one likes. */
test('a submit makes of the course what the studio showed before it', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  await fc.assert(
    fc.asyncProperty(playOfOne, text => play(text)),
    { seed: 1, numRuns: 60 },
  )
})
