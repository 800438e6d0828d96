import fc from 'fast-check'
import { test, vi } from 'vitest'
import { playOfOne, playOfTwo } from './arbitrary-play'
import { play } from './play'

/** `npm run plays` plays others each time, and as long as one likes. */
test.each([
  ['one player', playOfOne],
  ['two players', playOfTwo],
])('a submit makes of the course what the studio showed %s before it', async (_, plays) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  await fc.assert(
    fc.asyncProperty(plays, text => play(text)),
    { seed: 1, numRuns: 40 },
  )
})
