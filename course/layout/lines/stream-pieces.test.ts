/*
 * Checks that a stream can be cut into pieces and put together again without loss. Pieces come
 * either straight from lineStretch or from splitStreamAtWater, and mergeStreamPieces takes them
 * back with the line and curve they were cut from. What links the two directions is the nodes list
 * of a piece: a number is an index into the original line, and null is an end made by a cut.
 */
import { expect, test } from 'vitest'
import { nodeDistances } from '../../geometry/line-distance'
import type { Line, Point } from '../../geometry/point'
import { lineStretch } from './line-stretch'
import { mergeStreamPieces, StreamPieceError } from './merge-stream-pieces'
import { splitStreamAtWater } from './split-stream'

const along = (...xs: number[]): Line => xs.map((x): Point => [x, 0])

//  a stream of six nodes, cut by a lake between 15 and 35
const stream: Line = [
  [0, 0],
  [10, 5],
  [20, 0],
  [30, 0],
  [40, 5],
  [50, 0],
]
/**
 * There is one pair of controls for each segment, so six nodes need five pairs, each placed
 * relative to the node that its segment ends at.
 */
const curve = {
  curveEnabled: true,
  curveMode: 'bezier',
  bezierControls: stream.slice(1).map(
    ([x, y]): Line => [
      [x - 7, y + 3],
      [x - 3, y + 3],
    ],
  ),
}

test('pieces of a curved stream lie on its curve and go back into it unchanged', () => {
  const distances = nodeDistances(stream)
  const at = (node: number) => distances[node]!
  const pieces = [
    lineStretch(stream, distances, 0, at(1) + 5, curve),
    lineStretch(stream, distances, at(3) + 5, at(5), curve),
  ]
  expect(pieces.map(({ nodes }) => nodes)).toEqual([
    [0, 1, null],
    [null, 4, 5],
  ])
  expect(pieces.every(piece => piece.curve?.bezierControls?.length === 2)).toBe(true)
  expect(mergeStreamPieces(stream, curve, pieces)).toEqual({ points: stream, curve })

  // A moved end takes its half of the curve under the lake with it.
  const moved = structuredClone(pieces[0]!)
  // The end is node 1, moved 3 m up from [10, 5]. The control that leaves it goes from [13, 3] to
  // [13, 6], while [17, 3] belongs to node 2 under the lake and stays.
  moved.points[1] = [10, 8]
  const merged = mergeStreamPieces(stream, curve, [moved, pieces[1]!])
  expect(merged.points[1]).toEqual([10, 8])
  expect(merged.curve!.bezierControls![1]).toEqual([
    [13, 6],
    [17, 3],
  ])
})

test('a curved stream ends at the shore, not where the straight way between its nodes meets it', () => {
  const line = along(0, 100)
  const swing: Line = [
    [5, 40],
    [10, 40],
  ]
  const lake: Line = [
    [50, -60],
    [200, -60],
    [200, 60],
    [50, 60],
  ]
  // Halfway through its parameter this curve has only reached x = 18, so a cut at the fraction
  // where the chord crosses the shore would end far from x = 50.
  const [piece] = splitStreamAtWater(line, [lake], [], { ...curve, bezierControls: [swing] })!
  expect(piece!.points[1]![0]).toBeCloseTo(50, 0)
})

test('a stream that passes over an island is drawn on neither side of it, one that rises there is', () => {
  const square = (from: number, to: number): Line => [
    [from, from],
    [to, from],
    [to, to],
    [from, to],
  ]
  const piecesOf = (line: Line) =>
    splitStreamAtWater(line, [square(-50, 50)], [square(-10, 10)])?.map(({ points }) => points)
  // The part from -10 to 10 is dry but touches neither end of the stream, so it is dropped. In the
  // next case it holds the stream's start and is kept.
  expect(piecesOf(along(-80, -5, 5, 80))).toEqual([along(-80, -50), along(50, 80)])
  expect(piecesOf(along(0, 80))).toEqual([along(0, 10), along(50, 80)])
})

test('a stream that grazes the tip of a lake at a node can still be edited', () => {
  const line = along(0, 50, 100)
  const tip: Line = [
    [30, -20],
    [70, -20],
    [50, 0.01],
  ]
  // The tip covers only about 2 cm of the stream around node 1. Pieces on both sides of it could
  // each claim that node, which merging refuses.
  expect(mergeStreamPieces(line, null, splitStreamAtWater(line, [tip], [])!).points).toEqual(line)
})

test('a stretch within one segment of a curve is cut at both ends', () => {
  const line: Line = [
    [0, 0],
    [30, 0],
  ]
  const straight = {
    ...curve,
    bezierControls: [
      [
        [10, 0],
        [20, 0],
      ],
    ] as Line[],
  }
  const { points, nodes, curve: cut } = lineStretch(line, [0, 30], 10, 20, straight)
  expect(nodes).toEqual([null, null])
  expect(points.flat().map(Math.round)).toEqual([10, 0, 20, 0])
  // The controls lie at a third and two thirds of the cut, 13.33 and 16.67; tripling them first
  // lets whole numbers be compared.
  expect(cut!.bezierControls![0]!.map(([x]) => Math.round(x * 3))).toEqual([40, 50])
})

test('pieces that cannot be told apart are refused with the reason', () => {
  const piece = (nodes: (number | null)[]) => ({
    nodes,
    points: nodes.map((node, index): Point => stream[node ?? index]!),
  })
  const merge =
    (...pieces: (number | null)[][]) =>
    () =>
      mergeStreamPieces(stream, null, pieces.map(piece))
  expect(merge([0, 1, 2], [2, 3])).toThrow('Two pieces of the stream claim the same nodes.')
  expect(merge([null, null])).toThrow(StreamPieceError)
  expect(() => mergeStreamPieces(along(0, 5), null, [{ nodes: [0, 1], points: along(0) }])).toThrow(
    'That would leave the stream with fewer than two nodes.',
  )
})
