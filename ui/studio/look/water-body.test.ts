import { expect, test } from 'vitest'
import type { LayerChange } from '../../../course/draft/changes/draft-change'
import type { Point } from '../../../course/geometry/point'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import type {
  PreparedSources,
  WaterRecord,
} from '../../../course/sources/document/prepared-sources'
import {
  edgeAtNode,
  mostCommonValue,
  nodeWidths,
  selectedWater,
  type WaterLine,
} from './water-body'

const water: WaterRecord = {
  id: 'w1',
  edgeType: 'reeds',
  stretches: [
    { at: [0, 0], banks: [{ edge: 'rocks' }, null] },
    { at: [10, 0], banks: [null, { edge: 'wall' }] },
  ],
}
const river = {
  id: 'river',
  points: [
    [0, 0],
    [10, 0],
  ],
  water,
}
const change = (at: Point, side: 0 | 1, edge: string | null): LayerChange => ({
  op: 'waterStretch',
  waterId: 'w1',
  at,
  side,
  edge,
})

test.each([
  ['of the nearest stretch', [1, 1], 0, [], 'rocks'],
  ['of the water where the bank has none', [1, 1], 1, [], 'reeds'],
  [
    'as the draft has it last',
    [10, 0],
    1,
    [change([10, 0], 1, 'sand'), change([10, 0], 1, 'turf')],
    'turf',
  ],
  ['of the water once its own is off', [10, 0], 1, [change([10, 0], 1, null)], 'reeds'],
  ['that was set before the node was moved', [10, 0], 1, [change([8, 3], 1, 'sand')], 'sand'],
] as const)('the edge at a node is that %s', (_, at, side, changes, edge) => {
  const feature = { id: 'f', surface: 'river' }
  const layout = { features: [feature], sources: new Map([['f', { pointsId: 'river' }]]) }
  const sources = { pointLists: [river], units: [] }
  const shown = selectedWater(
    layout as unknown as LayoutDocument,
    sources as unknown as PreparedSources,
    ['f'],
    changes,
  )
  expect(edgeAtNode(shown!.water!, [...at], side)).toBe(edge)
})

test('the width of a line is the one that most of its nodes have', () => {
  expect(mostCommonValue([4, 4, null])).toBe(4)
  expect(mostCommonValue([null, 3, 3, null])).toBeNull()
  const line = {
    points: [
      [0, 0],
      [1, 0],
      [2, 0],
    ],
    unit: { value: { widthsM: [4, 4] } },
  }
  // Widths of a line that has other nodes now say nothing.
  expect(nodeWidths(line as unknown as WaterLine)).toEqual([null, null, null])
})
