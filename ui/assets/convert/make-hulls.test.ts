/*
 * Sends shapes made of boxes, turned lines and a sphere through makeHulls and probes the solids
 * that come back with single points. The way there is shared: solidsOf makes each shape a mesh
 * part, lets its place in the list choose the surface, checks the limits on solids and corners,
 * and hands back a test for whether a point is stopped. Points inside the model's matter must be
 * stopped and points in its gaps must stay free, because joining pieces to keep within the limits
 * can close a gap.
 */
import { expect, test } from 'vitest'
import { makeHulls } from './make-hulls'
import type { MeshPart } from './mesh-part'
import { type Box, boxes, sphere, united } from './model-files.fixture'
import { nodePorts } from './node-ports.fixture'
import { convexHull, type Point } from './solids/convex-hull'

type Shape = { positions: number[]; indices: number[] }

/**
 * The normals stay zero, since makeHulls shapes its solids from positions and indices alone.
 */
const partOf = ({ positions, indices }: Shape, material: number): MeshPart => ({
  material,
  positions: Float32Array.from(positions),
  normals: new Float32Array(positions.length),
  uvs: [],
  colors: null,
  indices: Uint32Array.from(indices),
})

const pointsOf = (values: number[]) =>
  Array.from({ length: values.length / 3 }, (_, corner): Point => {
    // The slice runs on to the end of the list; only its first three numbers are taken.
    const [x, y, z] = values.slice(corner * 3) as [number, number, number]
    return [x, y, z]
  })

/** What the ball meets of wooden and of metal shapes. */
async function solidsOf(...shapes: Shape[]) {
  // `map` hands partOf the place of a shape as its material: the first is wood, the second metal,
  // and a third would have no surface.
  const hulls = await makeHulls(
    [shapes.map(partOf)],
    material => (['wood', 'metal'] as const)[material]!,
    nodePorts(),
  )
  expect(hulls.length).toBeLessThanOrEqual(32)
  const solids = hulls.map(({ points }) => {
    // Points lie flat, three numbers a corner, so 64 corners are 192 numbers.
    expect(points.length).toBeLessThanOrEqual(64 * 3)
    return pointsOf(points)
  })
  // The volumes are added solid by solid, so a place that two solids share counts twice.
  return {
    hulls,
    volume: solids.reduce((sum, corners) => sum + convexHull(corners, 64).volume, 0),
    /** A point inside adds nothing to a solid. */
    stopsBallAt: (...point: Point) =>
      solids.some(corners => {
        // The hull grows only when the new point lies outside. Half a unit above a face of a unit
        // cube it adds a pyramid of 1 × 0.5 / 3, about 0.167, far more than the 1e-5 allowed for
        // rounding. A point on the border counts as stopped. The limit of 65 leaves room for the
        // point beside 64 corners.
        const { volume } = convexHull(corners, 64)
        return convexHull([...corners, point], 65).volume < volume + 1e-5
      }),
  }
}

//     ┬──┬──┬──┬──┬   a rail on posts, at either side
//   ══╧══╧══╧══╧══╧══
const footbridge = (length: number, width: number): Box[] => [
  { at: [0, 0, 0], size: [length, 0.2, width] },
  ...[0, width - 0.1].flatMap((z): Box[] => [
    // As far apart as the ball's way is wide.
    ...Array.from(
      { length: Math.floor(length / width) },
      (_, post): Box => ({
        at: [post * width, 0.2, z],
        size: [0.1, 1, 0.1],
      }),
    ),
    { at: [0, 1.2, z], size: [length, 0.1, 0.1] },
  ]),
]

test.each([
  { bridge: '12 m long', length: 12, width: 2, shapeOf: boxes, angle: 0 },
  { bridge: '40 m long', length: 40, width: 2, shapeOf: boxes, angle: 0 },
  { bridge: 'with many posts that runs askew', length: 40, width: 1.5, shapeOf: boxes, angle: 0.6 },
  { bridge: 'made of one piece', length: 20, width: 2, shapeOf: united, angle: 0 },
  { bridge: 'under a roof', length: 40, width: 1.5, shapeOf: boxes, angle: 0, hasRoof: true },
])('a ball rolls over a footbridge $bridge', async ({ length, width, shapeOf, angle, hasRoof }) => {
  // Turns about the upright axis; with an angle of 0 the points stay where they are.
  const [along, across] = [Math.cos(angle), Math.sin(angle)]
  const askew = ([x, y, z]: Point): Point => [x * along - z * across, y, x * across + z * along]
  const roof: Box = { at: [0, 2.5, 0], size: [length, 0.1, width] }
  const { positions, indices } = shapeOf([...footbridge(length, width), ...(hasRoof ? [roof] : [])])
  // The model and the probes below go through the same turn, so a probe keeps its place on the
  // bridge at any angle.
  const { stopsBallAt } = await solidsOf({ positions: pointsOf(positions).flatMap(askew), indices })
  // Also from post to post.
  for (let x = 0.05; x < length; x += width / 3) {
    // Posts and rails take up the outer 0.1 of either side, so 0.3 from the border is still open
    // way.
    for (const z of [0.3, width / 2, width - 0.3]) {
      // The deck is 0.2 thick: 0.1 is its middle and 0.25 just above it. The place stands on both
      // sides of the comparison so that a failure tells where it happened.
      expect([x, z, stopsBallAt(...askew([x, 0.1, z]))]).toEqual([x, z, true])
      expect([x, z, stopsBallAt(...askew([x, 0.25, z]))]).toEqual([x, z, false])
    }
  }
})

test('a ball passes between posts, whatever the rails are made of', async () => {
  const posts = Array.from(
    { length: 30 },
    (_, post): Box => ({
      at: [post * 2, 0, 0],
      size: [0.1, 1, 0.1],
    }),
  )
  // The last post begins at 29 × 2 = 58 and is 0.1 wide, so the rail ends flush with it at 58.1.
  const rail: Box = { at: [0, 1, 0], size: [58.1, 0.1, 0.1] }
  const { stopsBallAt, hulls } = await solidsOf(boxes(posts), boxes([rail]))
  // Posts and rail differ in surface and must not become one solid. One solid for each of the 30
  // posts and one for the rail make 31, which still fits into 32.
  expect(new Set(hulls.map(({ surfaceType }) => surfaceType))).toEqual(new Set(['wood', 'metal']))
  for (const { at } of posts) {
    expect(stopsBallAt(at[0] + 0.05, 0.5, 0.05)).toBe(true)
    expect(stopsBallAt(at[0] + 1, 0.5, 0.05)).toBe(false)
  }
})

test('a ball lies on each step of a stair', async () => {
  const steps = Array.from(
    { length: 20 },
    (_, step): Box => ({ at: [step * 0.3, 0, 0], size: [0.3, 0.2 * (step + 1), 2] }),
  )
  // Twenty steps, each a block from the ground up, so one solid a step is within the limit.
  const { stopsBallAt } = await solidsOf(united(steps))
  for (const { at, size } of steps) {
    expect(stopsBallAt(at[0] + 0.1, size[1] - 0.05, 1)).toBe(true)
    // A ramp laid over the front edges would rise 0.2 in 0.3, which is 0.067 at 0.1 behind an
    // edge. The probe at 0.05 above the step would be inside it, so steps smoothed into a slope
    // fail here.
    expect(stopsBallAt(at[0] + 0.1, size[1] + 0.05, 1)).toBe(false)
  }
})

test('a ball passes through the door of a wall made of bricks', async () => {
  // Fifty rows of a hundred bricks with small gaps between them. The filter takes out those that
  // begin from 10 to 12 along and up to 2.2 high: 9 bricks in each of 28 rows, which leaves 4748.
  const bricks = Array.from(
    { length: 5000 },
    (_, brick): Box => ({
      at: [(brick % 100) * 0.25, Math.floor(brick / 100) * 0.08, 0],
      size: [0.24, 0.07, 0.12],
    }),
  ).filter(({ at: [x, y] }) => x < 10 || x > 12 || y > 2.2)
  const { stopsBallAt } = await solidsOf(boxes(bricks))
  // The outer two probes hit bricks on either side of the door; the three between are in the
  // opening.
  const stops = [9, 10.5, 11, 11.5, 13].map(x => stopsBallAt(x, 0.5, 0.05))
  expect(stops).toEqual([true, false, false, false, true])
})

/** Turns a line round the upright axis; each point is its distance from there and its height. */
function turned(line: [number, number][]): Shape {
  const around = 32
  // A radius of 0 puts all 32 corners of a ring at one place, so half the triangles beside it have
  // no area. The bucket's bottom brings such triangles along.
  const positions = line.flatMap(([radius, y]) =>
    Array.from({ length: around }, (_, at) => {
      const angle = (2 * Math.PI * at) / around
      return [radius * Math.cos(angle), y, radius * Math.sin(angle)]
    }).flat(),
  )
  const indices = line.slice(1).flatMap((_, row) =>
    Array.from({ length: around }, (_, at) => {
      // The remainder closes the ring: after corner 31 comes 0 of the same row, while 32 would
      // already belong to the next one.
      const [a, b] = [row * around + at, row * around + ((at + 1) % around)]
      return [a, a + around, b, b, a + around, b + around]
    }).flat(),
  )
  return { positions, indices }
}

test.each([
  {
    shape: 'a bucket of sheet metal',
    line: [
      [0, 0],
      [1, 0],
      [1.2, 2],
    ],
    isFree: true,
  },
  {
    shape: 'a pipe with a thick wall',
    line: [
      [1, 0],
      [1, 5],
      [0.8, 5],
      [0.8, 0],
      [1, 0],
    ],
    isFree: true,
  },
  {
    shape: 'a tent that stands on the ground',
    line: [
      [1, 0],
      [0, 2],
    ],
    isFree: false,
  },
  {
    shape: 'a post without a lid for a ball to fall through',
    line: [
      [1, 0],
      [1, 2],
      [0.01, 2],
    ],
    isFree: false,
  },
] as { shape: string; line: [number, number][]; isFree: boolean }[])(
  'inside $shape a ball finds room: $isFree',
  async ({ line, isFree }) => {
    const { stopsBallAt } = await solidsOf(turned(line))
    // The probe is about 0.14 from the axis and 1 up. The tent is still 0.5 wide there, so its
    // inside counts as solid, though neither the tent nor the post has a floor.
    expect(stopsBallAt(0.1, 1, 0.1)).toBe(!isFree)
    // The widest line reaches 1.2, so a solid that is met at 1.5 has grown outwards.
    expect(stopsBallAt(1.5, 1, 0)).toBe(false)
  },
)

test('triangles that show their back or come twice change nothing', async () => {
  const { positions, indices } = boxes([{ at: [0, 0, 0], size: [1, 1, 1] }])
  // The first triangle comes once backwards and once the right way round, the second comes twice
  // the right way round.
  const backwards = [...indices.slice(0, 3).reverse(), ...indices.slice(3), ...indices.slice(0, 6)]
  const { hulls, volume } = await solidsOf({ positions, indices: backwards })
  expect(hulls).toHaveLength(1)
  expect(volume).toBeCloseTo(1)
})

test.each([
  { blocks: 'lie side by side', to: [1, 0, 0], isTurned: false, count: 1 },
  { blocks: 'share an edge, one showing its back', to: [1, 1, 0], isTurned: true, count: 2 },
] as const)('solid blocks that $blocks stay solid', async ({ to, isTurned, count }) => {
  const { positions, indices } = boxes([
    { at: [0, 0, 0], size: [1, 1, 1] },
    { at: [...to], size: [1, 1, 1] },
  ])
  // Relies on `boxes` writing one block after the other, with as many indices for each.
  const second = indices.slice(indices.length / 2)
  // Reversing the whole list also reverses the three corners within each triangle, which turns its
  // front to the back. The slice is a copy, so `indices` keeps its order.
  const all = [...indices.slice(0, second.length), ...(isTurned ? second.reverse() : second)]
  const { hulls, volume } = await solidsOf({ positions, indices: all })
  // Two blocks side by side are themselves convex, so one solid holds them without air. Over a
  // shared edge one hull would have a volume of 3 instead of 2, so there the blocks must stay
  // apart.
  expect(hulls).toHaveLength(count)
  expect(volume).toBeCloseTo(2)
})

test('no part of a rugged shape is left out, and little air is added', async () => {
  // The fixed seed draws the same shapes in every run. It is not set back between rounds, so each
  // round goes on with new numbers.
  let seed = 7
  const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647
  const triple = (of: () => number): [number, number, number] => [of(), of(), of()]
  for (let round = 0; round < 5; round++) {
    // Corners lie on whole numbers from 0 to 7 and sizes run from 1 to 3.5 in halves, so boxes
    // often overlap or touch.
    const solids = Array.from(
      { length: 10 },
      (): Box => ({
        at: triple(() => Math.floor(random() * 8)),
        size: triple(() => 1 + Math.floor(random() * 6) / 2),
      }),
    )
    const { stopsBallAt } = await solidsOf(united(solids))
    for (const { at, size } of solids) {
      // Just below the middle of its top.
      expect(stopsBallAt(at[0] + size[0] / 2, at[1] + size[1] - 0.01, at[2] + size[2] / 2)).toBe(
        true,
      )
    }
    const places = Array.from({ length: 200 }, () => triple(() => random() * 10))
    const free = places.filter(
      place =>
        !solids.some(({ at, size }) =>
          place.every((value, axis) => value > at[axis]! && value < at[axis]! + size[axis]!),
        ),
    )
    // Some air is the price of few solids: of 150 free places at most 7 may be stopped.
    expect(free.filter(place => stopsBallAt(...place)).length).toBeLessThan(free.length / 20)
  }
})

test('thousands of loose pieces still become few solids', async () => {
  // Forty rows of fifty stones, 2 apart, so far more pieces than the 32 solids allowed.
  const gravel = Array.from(
    { length: 2000 },
    (_, stone): Box => ({
      at: [(stone % 50) * 2, 0, Math.floor(stone / 50) * 2],
      size: [0.5, 0.2, 0.5],
    }),
  )
  const { stopsBallAt } = await solidsOf(boxes(gravel), sphere(20, 20))
  // The first two rows stand for the rest. Only lost stones would fail here; the gaps between them
  // may be filled.
  for (const { at } of gravel.slice(0, 100)) {
    expect(stopsBallAt(at[0] + 0.25, 0.1, at[2] + 0.25)).toBe(true)
  }
})
