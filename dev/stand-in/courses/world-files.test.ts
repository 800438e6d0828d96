import { expect, test } from 'vitest'
import { pointInRing } from '../../../course/geometry/point-in-ring'
import type { ImageryManifest } from '../../../server/types/course-imagery'
import type { BuildMap } from '../../../server/types/courses'
import { seedCourses } from '../world/course/courses'
import { sha256 } from '../world/course/ground-files'
import { builtMap, worldFile } from './world-files'

const remake = 'the course has changed: run `node scripts/world-files.mjs`'

test('the pictures and the built map are those of the course as it is planned now', async () => {
  const [large] = seedCourses()
  const { features }: BuildMap = JSON.parse((await builtMap()).toString())
  const greens = features!.filter(({ surface }) => surface === 'green')
  for (const { layout } of large!.holes) {
    const [pin] = layout.pins
    const green = greens.find(({ points }) => pointInRing([pin!.x, pin!.y], points))
    expect(green, remake).toBeDefined()
  }
})

test('every picture lies in the pack where the manifest says', async () => {
  const manifest: ImageryManifest = JSON.parse(
    (await worldFile('great-heath.manifest.json')).toString(),
  )
  const pack = await worldFile('great-heath.pack')
  expect(manifest.packs).toEqual([sha256(pack)])
  const tiles = manifest.sources.google!
  expect(tiles.length).toBeGreaterThan(300)
  expect(
    tiles.filter(([, , , hash, , offset, length]) => {
      return sha256(pack.subarray(offset, offset + length)) !== hash
    }),
  ).toEqual([])
})
