import fc from 'fast-check'
import { expect, test } from 'vitest'
import { cleanRing } from '../geometry/clean-ring'
import type { Ring } from '../geometry/point'
import { IncrementalSharedEdges } from './incremental-shared-edges'
import { type SharedEdgeIndex, sharedEdgeIndex, sharedPointsOf } from './shared-edges'

const coordinate = fc.integer({ min: 0, max: 3 })
const ring = fc
  .array(fc.tuple(coordinate, coordinate), { minLength: 3, maxLength: 6 })
  .filter(points => cleanRing(points).length >= 3)

/** What fitting asks of an index; in what order the neighbours stand makes no difference. */
const knownOf = (index: SharedEdgeIndex, rings: Ring[]) =>
  rings.map(one =>
    sharedPointsOf(one, index).map(([place, neighbours]) => [
      place,
      (neighbours ?? []).map(String).sort(),
    ]),
  )

test('an index that follows its rings is always like a fresh one, and knows what it changed', () => {
  const steps = fc.array(fc.subarray([0, 1, 2, 3, 4, 5, 6, 7]), { minLength: 2, maxLength: 6 })
  fc.assert(
    fc.property(fc.array(ring, { minLength: 8, maxLength: 8 }), steps, (given, builds) => {
      const rings = given as Ring[]
      const live = new IncrementalSharedEdges()
      const seen: { version: number; known: unknown[] }[] = []
      for (const chosen of builds) {
        const now = chosen.map(place => rings[place]!)
        live.update(now)
        const known = knownOf(live, rings)
        expect(known).toEqual(knownOf(sharedEdgeIndex(null, now), rings))
        for (const before of seen) {
          for (const [place, one] of rings.entries()) {
            if (!live.isAsAt(before.version, [one])) continue
            expect(known[place]).toEqual(before.known[place])
          }
        }
        seen.push({ version: live.version, known })
      }
    }),
  )
})
