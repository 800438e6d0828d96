import fc from 'fast-check'
import { expect, test, vi } from 'vitest'
import { playOfOne, playOfTwo } from './arbitrary-play'
import { play, playRound } from './play'
import { playedCourse } from './played-course'

/** `npm run plays` plays others each time, and as long as one likes. */
test.each([
  ['one player', playOfOne],
  ['two players', playOfTwo],
])('a submit makes of the course what the studio showed %s before it', async (_, plays) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  await fc.assert(
    fc.asyncProperty(plays, async text => void (await play(text))),
    { seed: 1, numRuns: 20 },
  )
})

test('what is done to a shape is what the map shows, and nothing else', async () => {
  expect(await playRound(playedCourse.id, 2)).toEqual([])
})
