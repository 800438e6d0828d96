import { expect, test } from 'vitest'
import type { Point } from '../geometry/point'
import { encodePreparedSources } from '../sources/document/encode-sources'
import { groundIdsOf, reframePreparedSources } from '../sources/document/reframe-sources'
import { emptyGolf } from '../sources/golf/golf-stage'
import { projectSourcesToLayout } from './project-sources'
import { shiftLayoutDoc } from './shift-layout-doc'

test('a layout that is moved is like one built from moved sources', () => {
  const input = {
    center: [8.9, 49.1] as Point,
    canvasSize: 400,
    outerCanvasSize: 400,
    osmShiftMeters: { x: 1, y: 2 },
  }
  const outline: Point[] = [
    [100, 100],
    [120, 100],
    [120, 110],
    [100, 110],
  ]
  const sources = encodePreparedSources({
    osmGolf: emptyGolf(),
    osmCtx: {
      houseRings: [
        {
          points: outline,
          type: 'house',
          roofFaces: [{ points: [...outline], heights: [4, 4, 6, 6] }],
        },
      ],
      waterwayLines: [
        {
          kind: 'stream',
          points: [...outline],
          widthSamples: [[100, 100, 3]],
          widthsM: [2, null, 4, null],
        },
      ],
    },
  })
  const ground = groundIdsOf(sources)
  const frame = { ...input, outputCrs: null }
  const moved = reframePreparedSources(
    sources,
    frame,
    { ...frame, osmShiftMeters: { x: 6, y: 5 } },
    ground,
  )
  const shifted = shiftLayoutDoc(projectSourcesToLayout(sources, { input }), { x: 5, y: 3 }, ground)
  const built = projectSourcesToLayout(moved, { input })
  expect(shifted.features[0]).toMatchObject({
    widthSetSamples: [expect.anything(), expect.anything()],
  })
  // Curves are worked out from the moved nodes, and differ in the last digit.
  const rounded = (value: unknown) =>
    JSON.parse(
      JSON.stringify(value, (_, entry) =>
        typeof entry === 'number' ? Math.round(entry * 1e6) / 1e6 : entry,
      ),
    )
  expect(rounded(shifted.features)).toEqual(rounded(built.features))
})
