/**
 * Takes a shape apart into pieces that are all but convex. Its own sides show where to cut: along
 * the top of a deck, for example, which leaves the deck and the posts of its railing.
 */
import { customAssetLimits } from '../../../../course/sources/map/custom-assets'
import {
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
import { areaOf, capped, holesOf, type Patch, patchesOf, type Triangle, volumeIn } from './surface'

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

/** A hull that holds less air stands for its piece well. */
const littleAir = 0.05

const mostCorners = customAssetLimits.maxHullPoints

const mostPlanes = 10

/** Triangles that are cut in all. A small piece counts as more, which leaves some 40 cuts. */
const mostWork = 40_000

/** A surface of more is made coarser before it is cut. */
const mostTriangles = 1500

export type Coarsen = (triangles: Triangle[], most: number) => Triangle[]

/** What is open only where it stands on the floor is closed by the ground. */
export function convexPieces(surface: Triangle[], floor: number, coarsen: Coarsen): Solid[] {
  const isOpen = ({ triangles, rim }: Patch) => {
    const least = Math.max(ballHole, areaOf(triangles) * 0.002)
    return holesOf(rim).some(
      ({ points, area }) => area > least && points.some(([, y]) => y > floor),
    )
  }
  const whole = (patch: Patch) =>
    isOpen(patch) ? pieceOf(patch.triangles, true) : pieceOf(outwards(capped(patch)), false)
  let pieces = patchesOf(surface).flatMap(patch => {
    const piece = whole(patch)
    const isFine = patch.triangles.length > mostTriangles && piece.air > 0
    return isFine ? patchesOf(coarsen(patch.triangles, mostTriangles)).map(whole) : piece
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

const outwards = (triangles: Triangle[]): Triangle[] =>
  volumeIn(triangles) >= 0
    ? triangles
    : triangles.map(({ corners: [a, b, c], isCap }) => ({ corners: [a, c, b], isCap }))

function pieceOf(triangles: Triangle[], isSheet: boolean): Piece {
  const seen = triangles.filter(({ isCap }) => !isCap)
  const hull = convexHull([...new Set(seen.flatMap(({ corners }) => corners))], mostCorners)
  const own = isSheet ? areaOf(seen) * 2 * thinnest : volumeIn(triangles)
  const air = hull.volume - own
  return { triangles, isSheet, hull, air: air > hull.volume * littleAir ? air : 0 }
}

function cutBest(piece: Piece): Piece[] | undefined {
  let best: { parts: Piece[]; air: number } | undefined
  for (const plane of planesThrough(piece)) {
    const parts = cutSurface(piece.triangles, plane).flatMap(half => partsOf(half, piece.isSheet))
    const air = parts.reduce((sum, part) => sum + part.air, 0)
    if (parts.length > 1 && (!best || air < best.air)) best = { parts, air }
  }
  return best?.parts
}

function partsOf(half: Triangle[], isSheet: boolean): Piece[] {
  const patches = patchesOf(half)
  if (isSheet) return patches.map(({ triangles }) => pieceOf(triangles, true))
  const closed = patches.map(patch => {
    const triangles = capped(patch)
    return { triangles, volume: volumeIn(triangles) }
  })
  const solid = closed.filter(({ volume }) => volume > 0)
  // The inner wall of a pipe belongs to the outer one.
  for (const { triangles, volume } of closed) {
    if (volume >= 0) continue
    const [x, y, z] = triangles[0]!.corners[0]
    const round = solid
      .filter(one => holds(one.triangles, [x, y, z]))
      .sort((a, b) => a.volume - b.volume)[0]
    round?.triangles.push(...triangles)
  }
  return solid
    .filter(({ triangles }) => triangles.some(({ isCap }) => !isCap))
    .map(({ triangles }) => pieceOf(triangles, false))
}

function holds(triangles: Triangle[], point: Point): boolean {
  return point.every((value, axis) => {
    const along = triangles.flatMap(({ corners }) => corners.map(corner => corner[axis]!))
    return along.some(one => one <= value) && along.some(one => one >= value)
  })
}

/** Along its largest sides, and through its middle. */
function planesThrough({ triangles, hull, isSheet }: Piece): Plane[] {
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
  const own = [...sides.values()]
    // A sheet is cut a little beside its sides, which leaves them whole.
    .flatMap(side =>
      isSheet ? [-2, 2].map(by => ({ ...side, offset: side.offset + by * thinnest })) : side,
    )
    .filter(cuts)
    .sort((a, b) => b.area - a.area)
    .slice(0, mostPlanes)
  const [first] = hull.corners
  const farFrom = (from: Point) =>
    hull.corners.reduce((a, b) => (lengthOf(minus(b, from)) > lengthOf(minus(a, from)) ? b : a))
  const from = farFrom(first!)
  const to = farFrom(from)
  const normal = unit(minus(to, from))
  return [...own, { normal, offset: (dot(normal, from) + dot(normal, to)) / 2 }]
}
