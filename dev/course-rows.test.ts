/*
 * Runs the generated course through the code that reads stored rows, and checks the drawing
 * itself. The first test sends the course through JSON, reads it into a map context and encodes
 * that context. The second stays with the raw map elements and compares their points directly.
 */
import { expect, test } from 'vitest'
import { type OsmElement, osmPoints } from '../course/catalogs/osm-element'
import { pointInAnyRing } from '../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../course/geometry/canvas-projection'
import type { Ring } from '../course/geometry/point'
import { encodePreparedSources } from '../course/sources/document/encode-sources'
import { layerSourcesOf } from '../course/sources/map/layer-sources'
import { readMapContext } from '../course/sources/map/read-map-context'
import { generateCourse } from './course-rows'

test('the generated course repeats exactly, survives JSON and traces without a failure', async () => {
  const course = generateCourse(7)
  expect(generateCourse(7)).toEqual(course)
  // From here on only the parsed copy is used, so a value that JSON cannot carry would show up in
  // the reading below.
  const { input, rows } = JSON.parse(JSON.stringify(course)) as typeof course
  const { buildings, ...others } = rows.map!
  const elements = [buildings!, ...Object.values(others)].reduce(
    (sum, table) => sum + table.elements.length,
    0,
  )
  expect(buildings!.elements.length).toBeGreaterThan(3000)
  expect(elements).toBeGreaterThan(18_000)
  expect(elements).toBeLessThan(24_000)

  const failures: string[] = []
  const context = await readMapContext({
    ...input,
    projector: makeCanvasProjector(input, input.canvasSize, input.osmShiftMeters),
    groundProjector: makeCanvasProjector(input, input.canvasSize),
    source: layerSourcesOf({ syncedAt: rows.revision, layers: rows.map }),
    // A failed stage is reported here, so the list must be checked for the test to notice it.
    onStageFailed: (stage, message) => failures.push(`${stage}: ${message}`),
  })
  expect(failures).toEqual([])
  const { houseRings, bridges, waterIslandRings, landmarks } = context
  expect(houseRings.length).toBeGreaterThan(2900)
  expect(new Set(bridges.map(({ origin }) => origin))).toEqual(new Set(['tagged', 'synth']))
  expect(waterIslandRings.length).toBeGreaterThanOrEqual(4)
  expect(landmarks.length).toBeGreaterThan(500)
  encodePreparedSources({ osmCtx: context })
})

test('every long hole has a fairway that meets its green, and no cart path runs through a lake', () => {
  const { rows } = generateCourse()
  const { golf, water, roads } = rows.map!
  // Ids from 900,000,000 up belong to the odd rows, which need not follow the plan of the holes.
  const withTag = (table: { elements: OsmElement[] }, key: string, value: string) =>
    table.elements.filter(({ id, tags }) => Number(id) < 900_000_000 && tags?.[key] === value)
  const ringsOf = ({ geometry, members }: OsmElement): Ring[] =>
    [geometry, ...(members ?? []).map(member => member.geometry)]
      .map(osmPoints)
      .filter(ring => ring.length > 0)
  // Points are arrays, which a Set compares by identity, so their text is stored; a fairway meets
  // a fringe only where coordinates are exactly equal.
  const fringeNodes = new Set(withTag(golf!, 'golf', 'fringe').flatMap(ringsOf).flat().map(String))
  const meeting = withTag(golf!, 'golf', 'fairway').filter(
    fairway => ringsOf(fairway)[0]!.filter(node => fringeNodes.has(String(node))).length >= 3,
  )
  // The eighteen holes less the four of par 3.
  expect(meeting).toHaveLength(14)

  // Only the first ring of a lake is used, so a path node on an island would count as wet too.
  const shores = withTag(water!, 'natural', 'water').map(lake => ringsOf(lake)[0]!)
  const paths = withTag(roads!, 'golf', 'cartpath')
  // Without this count, a course with no cart paths would pass the check below.
  expect(paths).toHaveLength(18)
  const wet = paths
    .flatMap(ringsOf)
    .flat()
    .filter(node => pointInAnyRing(node, shores))
  expect(wet).toEqual([])
})
