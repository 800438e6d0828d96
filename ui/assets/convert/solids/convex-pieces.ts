/**
 * Takes a shape apart into pieces that are all but convex. Its own sides show where to cut: along
 * the top of a deck, for example, which leaves the deck and the posts of its railing.
 */
import { customAssetLimits } from '../../../../course/sources/map/custom-assets'
import { bodiesOf, outwards } from './bodies'
import { closeCut } from './close-cut'
import {
  ballRoom,
  convexHull,
  cross,
  dot,
  lengthOf,
  minus,
  type Point,
  type Solid,
  thinnest,
  unit,
} from './convex-hull'
import { cutSurface, type Plane } from './cut-surface'
import { areaOf, capsOf, holesOf, patchesOf, type Triangle, volumeIn } from './surface'

type Piece = {
  triangles: Triangle[]
  /** A sheet holds nothing: a tent, or a pipe of paper. */
  isSheet: boolean
  hull: Solid
  /** How much of its hull is not the piece. */
  air: number
}

/** A smaller hole lets no ball in. */
const ballHole = 0.0015

/**
 * A hull that holds less air, as a share and in cubic metres, stands for its piece well. Of a whole
 * staircase the air above its steps is a small share, but a ball lies on them.
 */
const littleAir = { share: 0.05, room: 0.02 }

const mostCorners = customAssetLimits.maxHullPoints

const mostPlanes = 10

/** Triangles that are cut in all. A small piece counts as more, which leaves some 40 cuts. */
const mostWork = 40_000

/** A surface of more is made coarser before it is cut. */
const mostTriangles = 3000

export type Coarsen = (triangles: Triangle[], most: number) => Triangle[]

/** What is open only where it stands on the floor is closed by the ground. */
export function convexPieces(surface: Triangle[], floor: number, coarsen: Coarsen): Solid[] {
  const isOpen = (patch: Triangle[]) => {
    const least = Math.max(ballHole, areaOf(patch) * 0.002)
    return holesOf(patch).some(
      ({ points, areas }) => lengthOf(areas) > least && points.some(([, y]) => y > floor),
    )
  }
  const whole = (patch: Triangle[]) =>
    isOpen(patch) ? pieceOf(patch, true) : pieceOf(outwards([...patch, ...capsOf(patch)]), false)
  let pieces = bodiesOf(surface).flatMap(patch => {
    const piece = whole(patch)
    const isFine = patch.length > mostTriangles && piece.air > 0
    return isFine ? bodiesOf(coarsen(patch, mostTriangles)).map(whole) : piece
  })
  for (let work = 0; pieces.length > 0 && work < mostWork; ) {
    const worst = pieces.reduce((a, b) => (b.air > a.air ? b : a))
    if (worst.air === 0) break
    work += Math.max(worst.triangles.length, mostWork / 40)
    const parts = cutBest(worst) ?? [{ ...worst, air: 0 }]
    pieces = [...pieces.filter(piece => piece !== worst), ...parts]
  }
  return pieces.map(({ hull }) => hull)
}

function pieceOf(triangles: Triangle[], isSheet: boolean): Piece {
  const hull = convexHull([...new Set(triangles.flatMap(({ corners }) => corners))], mostCorners)
  const own = isSheet ? areaOf(triangles) * 2 * thinnest : volumeIn(triangles)
  const air = hull.volume - own
  const isLittle =
    air <= Math.max(ballRoom, Math.min(hull.volume * littleAir.share, littleAir.room))
  return { triangles, isSheet, hull, air: isLittle ? 0 : air }
}

function cutBest(piece: Piece): Piece[] | undefined {
  const { along, across } = planesThrough(piece)
  const halves = leastAir(along.map(plane => cutAlong(plane, [piece])))
  if (halves && airIn(halves) < piece.air * 0.9) return halves
  // Half a pipe holds as much air as the whole one; its quarters hold a third.
  const quarters = leastAir(
    across.map((plane, at) => cutAlong(across.at(at - 1)!, cutAlong(plane, [piece]))),
  )
  return quarters && airIn(quarters) < piece.air * 0.5 ? quarters : halves
}

const airIn = (parts: Piece[]) => parts.reduce((sum, { air }) => sum + air, 0)

const leastAir = (ways: Piece[][]): Piece[] | undefined =>
  ways
    .filter(parts => parts.length > 1)
    .sort((a, b) => airIn(a) - airIn(b))
    .at(0)

const cutAlong = (plane: Plane, pieces: Piece[]) =>
  pieces.flatMap(({ triangles, isSheet }) =>
    cutSurface(triangles, plane).flatMap(half => partsOf(half, isSheet)),
  )

function partsOf(half: Triangle[], isSheet: boolean): Piece[] {
  if (isSheet) return patchesOf(half).map(patch => pieceOf(patch, true))
  return patchesOf(closeCut(half))
    .filter(patch => volumeIn(patch) > 0 && patch.some(({ isCap }) => !isCap))
    .map(patch => pieceOf(patch, false))
}

/** Along its largest sides, and through its middle: each way across it at right angles. */
function planesThrough({ triangles, hull, isSheet }: Piece) {
  const sides = new Map<string, Plane & { area: number }>()
  for (const {
    corners: [a, b, c],
    isCap,
  } of triangles) {
    if (isCap) continue
    const across = cross(minus(b, a), minus(c, a))
    const normal = unit(across)
    const offset = dot(normal, a)
    const way = normal.find(value => Math.abs(value) > 0.01)! < 0 ? -1 : 1
    const key = [
      ...normal.map(value => Math.round(value * way * 50)),
      Math.round(offset * way * 100),
    ].join()
    const known = sides.get(key)
    const area = lengthOf(across)
    if (known) known.area += area
    else sides.set(key, { normal, offset, area })
  }
  const cuts = ({ normal, offset }: Plane) => {
    const heights = hull.corners.map(corner => dot(normal, corner) - offset)
    return Math.min(...heights) < -thinnest && Math.max(...heights) > thinnest
  }
  const byArea = [...sides.values()].sort((a, b) => b.area - a.area)
  const own = byArea
    // A sheet is cut a little beside its sides, which leaves them whole.
    .flatMap(side =>
      isSheet ? [-2, 2].map(by => ({ ...side, offset: side.offset + by * thinnest })) : side,
    )
    .filter(cuts)
    .slice(0, mostPlanes)
  const [first] = hull.corners
  const farFrom = (from: Point) =>
    hull.corners.reduce((a, b) => (lengthOf(minus(b, from)) > lengthOf(minus(a, from)) ? b : a))
  const from = farFrom(first!)
  const middle = (normal: Point): Plane => {
    const along = hull.corners.map(corner => dot(normal, corner))
    return { normal, offset: (Math.min(...along) + Math.max(...along)) / 2 }
  }
  const [side] = byArea
  const beside = byArea.find(({ normal }) => Math.abs(dot(normal, side!.normal)) < 0.3)
  const across = beside
    ? [side!.normal, beside.normal, unit(cross(side!.normal, beside.normal))].map(middle)
    : []
  return { along: [...own, middle(unit(minus(farFrom(from), from)))], across }
}
