/*
 * Runs the outline edits on small shapes: conversion to the form with handles, reading and setting
 * node types, inserting and removing nodes, and moving or retracting handles. Most checks compare
 * rounded coordinates. Edits hand back their handles as controls while a shape stores them as
 * bezierControls, so a test that feeds one result into the next edit has to copy them across by
 * hand.
 */
import { describe, expect, test } from 'vitest'
import { ringBounds } from '../../../course/geometry/canvas-geometry'
import type { Point } from '../../../course/geometry/point'
import { sampledOutline } from '../canvas/shape-outline'
import { shape, square } from '../shapes.fixture'
import { raiseQuadraticControls, straightControls } from './bezier-controls'
import { moveHandle, moveNode, retractHandle, setNodeType } from './edit-nodes'
import { insertNode } from './insert-node'
import { nodeHandles, nodeTypeAt } from './node-types'
import { removeNode } from './remove-node'
import { toBezierFeature } from './to-bezier-feature'

/**
 * Adding 0 turns the -0 that rounding a tiny negative number gives into 0; toEqual tells the two
 * apart.
 */
const rounded = (points: readonly Point[] | undefined) =>
  points?.map(([x, y]) => [Math.round(x * 1000) / 1000 + 0, Math.round(y * 1000) / 1000 + 0])

const lens = toBezierFeature(shape('lens', { curveEnabled: true, curveTension: 0 }))

//  a line through (0, 0) whose middle node has a handle on each side
const bent = (incoming: Point, outgoing: Point, type?: 'auto' | 'symmetric') =>
  shape('bent', {
    renderType: 'line',
    points: [
      [-30, 0],
      [0, 0],
      [30, 0],
    ],
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: [
      [[-25, 9], incoming],
      [outgoing, [25, 9]],
    ],
    ...(type && { nodeTypes: ['cusp', type, 'cusp'] }),
  })

describe('areas come into their editable form', () => {
  test('a straight one looks as before, and the same record gives the same result', () => {
    const straight = shape('a')
    const bezier = toBezierFeature(straight)
    expect(bezier).toMatchObject({ curveEnabled: true, curveMode: 'bezier' })
    expect(ringBounds(sampledOutline(bezier))).toEqual(ringBounds(square(10)))
    // Identity matters here, not just equal content: a second call must hand back the very same
    // object, and a shape already in the form must come back itself.
    expect(toBezierFeature(straight)).toBe(bezier)
    expect(toBezierFeature(bezier)).toBe(bezier)
  })

  test('a smooth one keeps its curve', () => {
    const smooth = shape('a', { curveEnabled: true, curveTension: 0.3, curveSegments: 12 })
    expect(rounded(sampledOutline(toBezierFeature(smooth)))).toEqual(
      rounded(sampledOutline(smooth)),
    )
  })
})

// Lengths 10 and 10.1 differ by 0.1, within 2% of the longer one (0.202), so they count as equal;
// 10 and 11 do not. The third pair stands at a right angle, and the last has a handle lying on its
// node, which leaves no direction to compare.
test.each([
  { incoming: [-10, 0], outgoing: [10.1, 0], type: 'symmetric' },
  { incoming: [-10, 0], outgoing: [11, 0], type: 'smooth' },
  { incoming: [-10, 0], outgoing: [0, 10], type: 'cusp' },
  { incoming: [-10, 0], outgoing: [0, 0], type: 'cusp' },
] as const)(
  'a node with handles at $incoming and $outgoing is $type',
  ({ incoming, outgoing, type }) => {
    const line = bent([...incoming], [...outgoing])
    expect(nodeTypeAt(line, 1)).toBe(type)
    // The first node of an open line has no incoming handle, which is enough to make it a corner.
    expect(nodeTypeAt(line, 0)).toBe('cusp')
  },
)

test('a node put into a curve leaves it as it was, and taking it out again too', () => {
  // Each pair is the place of the new node and the segment it divides. Place 4 is the end of the
  // list, so there the closing segment 3 is divided.
  for (const [index, segment] of [
    [2, 1],
    [4, 3],
  ] as const) {
    const more = { ...lens, ...insertNode(lens, index, [5, 5]) }
    const finer = { ...more, bezierControls: insertNode(lens, index, [5, 5]).controls }
    expect(finer.points).toHaveLength(5)
    // Removing the node joins the two halves again, and the join is stored at the segment before
    // it. The handles match because halves of one split can be put back exactly.
    const back = removeNode(finer, index, true)!
    expect(rounded(back.points)).toEqual(rounded(lens.points))
    expect(rounded(back.controls[segment])).toEqual(rounded(lens.bezierControls![segment]))
  }
})

test('before the first node of a ring, the new node lies on its closing segment', () => {
  const { points, controls } = insertNode(lens, 0, [0, 5])
  // The point asked for lies on the straight edge, but the node lands on the curve, which bulges
  // 1.25 outwards there. The old first node moves on to index 1.
  expect(rounded([points[0]!])).toEqual([[-1.25, 5]])
  expect(rounded([points[1]!])).toEqual([[0, 0]])
  expect(controls).toHaveLength(5)
})

test('taking out a node between a built straight segment and a curve keeps the curve', () => {
  // Segment 0 loses its handles while segment 1 keeps its curve. Removing node 1 joins both into
  // segment 0, from (0, 0) to (10, 10), which must not come out straight.
  const mixed = { ...lens, bezierControls: lens.bezierControls!.with(0, []) }
  const { controls } = removeNode(mixed, 1, true)!
  const straight = straightControls([
    [0, 0],
    [10, 10],
  ])[0]
  expect(rounded(controls[0])).not.toEqual(rounded(straight))
})

test('a shape does not lose the nodes it needs', () => {
  // Three nodes of a ring would leave two, and two nodes of a line would leave one; each is one
  // short of the least allowed.
  expect(removeNode(shape('a', { points: square(10).slice(1) }), 0, true)).toBeUndefined()
  const line = shape('a', { renderType: 'line', points: square(10).slice(2) })
  expect(removeNode(line, 0, true)).toBeUndefined()
})

describe('a moved handle', () => {
  // Segment 1, control 0 is the outgoing handle of the middle node. It is moved to 20 straight
  // along y, so an opposite handle that follows has to point to negative y.
  const handle = (line: ReturnType<typeof bent>, options = {}) =>
    moveHandle(line, 1, 0, [0, 20], options)!

  // The smooth node keeps its incoming length of 10, the even one takes over the new 20, and the
  // corner leaves its other handle alone. No types are stored in these lines, so none are handed
  // back.
  test.each([
    { kind: 'smooth', line: bent([-10, 0], [15, 0]), opposite: [0, -10] },
    { kind: 'even', line: bent([-10, 0], [10, 0]), opposite: [0, -20] },
    { kind: 'corner', line: bent([-10, 5], [15, 0]), opposite: [-10, 5] },
  ])('of a $kind node takes the opposite one to $opposite', ({ line, opposite }) => {
    const { controls, nodeTypes } = handle(line)
    expect(rounded([controls[0]![1]!])).toEqual([opposite])
    expect(nodeTypes).toBeUndefined()
  })

  test('makes an auto node smooth, and a broken one a corner', () => {
    expect(handle(bent([-10, 0], [10, 0], 'auto')).nodeTypes![1]).toBe('smooth')
    // This node reads as even from its handles, so without the break its incoming handle would
    // follow. Broken, that handle stays at (-10, 0) and the corner type is stored.
    const broken = handle(bent([-10, 0], [10, 0]), { breakConstraint: true })
    expect(broken.nodeTypes![1]).toBe('cusp')
    expect(broken.controls[0]![1]).toEqual([-10, 0])
  })

  test.each([
    [40, 45],
    [35, 30],
  ])('snaps from %i to %i degrees', (from, to) => {
    const at = (degrees: number): Point => [
      10 * Math.cos((degrees * Math.PI) / 180),
      10 * Math.sin((degrees * Math.PI) / 180),
    ]
    const { controls } = moveHandle(bent([-9, 0], [9, 0]), 1, 0, at(from), { snapAngle: true })!
    // Only the direction snaps; the handle keeps its length of 10.
    expect(rounded([controls[1]![0]!])).toEqual(rounded([at(to)]))
  })

  test('goes back onto its node once', () => {
    const line = bent([-10, 0], [10, 0])
    const { controls, nodeTypes } = retractHandle(line, 1, 0)!
    // Setting one type writes a full list, so the two end nodes get the type they read as. A
    // handle already on its node gives no second edit.
    expect(nodeTypes).toEqual(['cusp', 'cusp', 'cusp'])
    expect(retractHandle({ ...line, bezierControls: controls }, 1, 0)).toBeUndefined()
  })
})

test('moving a node keeps straight edges straight and re-aims an auto neighbour', () => {
  const built = shape('tee', { bezierControls: [[], [], [], []], curveMode: 'bezier' })
  const moved = moveNode(built, 1, [20, 0])!
  expect(rounded(moved.controls![0])).toEqual(
    rounded(
      straightControls([
        [0, 0],
        [20, 0],
      ])[0],
    ),
  )

  const auto = { ...lens, nodeTypes: lens.points.map(() => 'auto' as const) }
  const { points, controls } = moveNode(auto, 1, [20, 5])!
  // The first handle listed for node 0 is its incoming one, on the closing segment. Node 1 is not
  // on that segment, so the handle changes only if the auto neighbour is re-aimed as a whole.
  const firstHandle = (outline: typeof auto) => nodeHandles(outline, 0)[0]!.position
  expect(firstHandle({ ...auto, points, bezierControls: controls })).not.toEqual(firstHandle(auto))
})

test('an even node has equal handles, and a built corner gets handles to bend', () => {
  // Lengths 10 and 6 meet at their mean, 8.
  const { controls } = setNodeType(bent([-10, 0], [6, 0]), 1, 'symmetric')
  expect(rounded([controls![0]![1]!, controls![1]![0]!])).toEqual([
    [-8, 0],
    [8, 0],
  ])
  const built = shape('tee', { bezierControls: [[], [], [], []], curveMode: 'bezier' })
  expect(setNodeType(built, 1, 'smooth').controls![0]).toHaveLength(2)
})

test('an open line shows only the handles it has', () => {
  // An end node has one segment, hence its own handle and the far one. The middle node has two
  // segments, and its own handles come before the far ones.
  const line = bent([-10, 0], [10, 0])
  const own = (node: number) => nodeHandles(line, node).map(({ primary }) => primary)
  expect(own(0)).toEqual([true, false])
  expect(own(1)).toEqual([true, true, false, false])
})

test('a quadratic segment becomes the same curve with two handles', () => {
  // One control makes a quadratic segment. A cubic can trace the same curve exactly, so the
  // samples have to agree point for point.
  const quadratic = shape('q', {
    curveEnabled: true,
    curveMode: 'bezier',
    bezierControls: [[[5, -8]], [], [], []],
  })
  const cubic = raiseQuadraticControls(quadratic)
  expect(cubic.bezierControls![0]).toHaveLength(2)
  expect(rounded(sampledOutline(cubic))).toEqual(rounded(sampledOutline(quadratic)))
})
