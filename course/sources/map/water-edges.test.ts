/*
 * Checks how waterEdgeRuns cuts an eight-node square shore into runs, and how nearestBankOf picks
 * a bank beside a line.
 */
import { expect, test } from 'vitest'
import type { Point, Ring } from '../../geometry/point'
import type { WaterRecord, WaterStretch } from '../document/prepared-sources'
import { nearestBankOf, waterEdgeRuns } from './water-edges'

// Counter-clockwise on the map: down the west side, east along the south, and back.
const lake: Ring = [
  [0, 0],
  [0, 10],
  [0, 20],
  [10, 20],
  [20, 20],
  [20, 10],
  [20, 0],
  [10, 0],
]
const runs = (ring: Ring, record: WaterRecord) => waterEdgeRuns([ring], [], () => record)

test('a shore of one kind is one closed run with the water on its left', () => {
  // The ring goes in backwards, yet the run comes out in the lake's own order, since the signed
  // area decides the direction.
  const [run, ...others] = runs([...lake].reverse(), { edgeType: 'rocks' })
  expect(others).toEqual([])
  expect(run).toMatchObject({ rim: 'natural', bank: 'mown', onCourse: true })
  // Eight nodes and the first one again.
  expect(run!.points).toHaveLength(9)
  expect(run!.points[0]).toEqual(run!.points[8])
  expect(run!.rock).toEqual(Array(9).fill(1))
  expect(run!.reed).toEqual(Array(9).fill(0))
  const southward = run!.points.findIndex(([x, y]) => x === 0 && y === 10)
  expect(run!.points[southward + 1]).toEqual([0, 20])

  const [island] = waterEdgeRuns([], [lake], () => ({ edgeType: 'wall', wallMaterial: 'masonry' }))
  expect(island).toMatchObject({ rim: 'wall', wall: 'masonry' })
  expect(island).not.toHaveProperty('rock')
  // An island is walked the other way round, so the run begins at the ring's last node.
  expect(island!.points.slice(0, 2)).toEqual([
    [10, 0],
    [20, 0],
  ])
  expect(runs(lake, {})).toEqual([])
})

test('stretches cut the shore where its look changes, and leave gaps where it has none', () => {
  // Nodes 2 to 4 have reeds; the others have a null bank and fall back to the record's turf.
  const stretches = lake.map(
    (at, index): WaterStretch => ({
      at,
      banks: [index >= 2 && index <= 4 ? { edge: 'reeds' } : null],
    }),
  )
  // Cutting starts at node 2, the first whose look differs from the node before. Both runs hold
  // nodes 5 and 2, where they meet.
  const cut = runs(lake, { edgeType: 'turf', bankType: 'wooded', stretches })
  expect(
    cut.map(run => run.points.map(point => lake.findIndex(at => `${at}` === `${point}`))),
  ).toEqual([
    [2, 3, 4, 5],
    [5, 6, 7, 0, 1, 2],
  ])
  expect(cut.map(run => [run.reed![0], run.bank])).toEqual([
    [1, 'wooded'],
    [0, 'wooded'],
  ])
  // Without an edgeType the other nodes have no look, so only the reeds remain.
  expect(runs(lake, { stretches })).toHaveLength(1)
})

test('a line has a bank on either side', () => {
  // Northward, so that the left bank lies to the west.
  const stretches: WaterStretch[] = [
    { at: [0, 10], banks: [{ edge: 'sand' }, { edge: 'wall' }] },
    { at: [0, 0], banks: [{ edge: 'rocks' }, null] },
  ]
  const edgeAt = (point: Point) => nearestBankOf(stretches, point, true)?.edge
  expect(edgeAt([-2, 9])).toBe('sand')
  // Halfway along, the later node counts as the nearer one.
  expect(edgeAt([-2, 5])).toBe('rocks')
  // The nearer node has no right bank, so the other node's wall is used.
  expect(edgeAt([2, 1])).toBe('wall')
})
