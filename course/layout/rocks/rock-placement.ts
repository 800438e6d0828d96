/**
 * Clears generated rocks away from where people play, drive and build, and thins them out far
 * from play. Rocks that somebody placed always stay.
 */

import { grownBox, isInBox, ringBounds } from '../../geometry/canvas-geometry'
import { distanceToPolyline } from '../../geometry/fit-bezier-controls'
import type { AxisBox, Line, Point } from '../../geometry/point'
import { pointInRing } from '../../geometry/point-in-ring'
import { distanceToRing } from '../../geometry/pole-of-inaccessibility'
import type { CanvasRock } from '../../sources/trace/canvas-rock'
import type { LayoutFeature } from '../layout-document'

type Shape = Pick<LayoutFeature, 'surface' | 'points' | 'renderType' | 'strokeWidth'>

const playSurfaces = new Set(['tee', 'green', 'fringe', 'fairway', 'sand'])
const blockingSurfaces = new Set([
  'lake',
  'river',
  'ocean',
  'houses',
  'house_footprint',
  'concrete',
  'parking',
])
const pathSurfaces = new Set(['road', 'path', 'river'])

const clearanceM = 1
const usualPathWidthM = 2
const playReachM = 50
const cellM = 100
const mostFarRocks = 20_000
const thinningSalt = 4007

const isGenerated = ({ source }: CanvasRock) => source === 'generated'

/** The rocks that are drawn and written for the game. */
export function placeableRocks(
  rocks: readonly CanvasRock[],
  features: readonly Shape[],
): CanvasRock[] {
  return thinGeneratedRocks(pruneGeneratedRocks(rocks, features), features, mostFarRocks, 1)
}

interface Obstacle {
  points: Line
  isLine: boolean
  /** From the line or the outline, besides the rock's own radius. */
  clearance: number
  box: AxisBox
}

export function pruneGeneratedRocks(
  rocks: readonly CanvasRock[],
  features: readonly Shape[],
): CanvasRock[] {
  const obstacles = fileByCell(features.flatMap(obstaclesOf), rocks)
  return rocks.filter(rock => {
    if (!isGenerated(rock)) return true
    const point: Point = [rock.x, rock.y]
    return !obstacles(point).some(({ points, isLine, clearance, box }) => {
      if (!isInBox(point, box)) return false
      const reach = clearance + rock.diameterM / 2
      return isLine
        ? distanceToPolyline(point, points) <= reach
        : pointInRing(point, points) || distanceToRing(point, points) <= reach
    })
  })
}

function obstaclesOf(feature: Shape): Obstacle[] {
  const { surface, points, renderType, strokeWidth } = feature
  if (renderType === 'line') {
    if (points.length < 2 || !pathSurfaces.has(surface)) return []
    const clearance = (strokeWidth || usualPathWidthM) / 2 + clearanceM
    return [{ points, isLine: true, clearance, box: grownBox(ringBounds(points), clearance + 2) }]
  }
  if (!isArea(feature)) return []
  if (playSurfaces.has(surface)) {
    return [{ points, isLine: false, clearance: clearanceM, box: grownBox(ringBounds(points), 3) }]
  }
  if (!blockingSurfaces.has(surface)) return []
  return [{ points, isLine: false, clearance: 0, box: grownBox(ringBounds(points), 2) }]
}

function isArea({ renderType, points }: Shape): boolean {
  return renderType !== 'line' && renderType !== 'point' && points.length >= 3
}

/**
 * Thins the generated rocks far from play to about the budget. Each rock's own place decides,
 * so that the same ones stay in every build.
 */
export function thinGeneratedRocks(
  rocks: readonly CanvasRock[],
  features: readonly Shape[],
  budget: number,
  seed: number,
): CanvasRock[] {
  const playAreas = features.filter(feature => isArea(feature) && playSurfaces.has(feature.surface))
  if (playAreas.length === 0) return [...rocks]
  const areasNear = fileByCell(
    playAreas.map(({ points }) => ({ points, box: grownBox(ringBounds(points), playReachM) })),
    rocks,
  )
  const isFar = (rock: CanvasRock) => {
    const point: Point = [rock.x, rock.y]
    return (
      isGenerated(rock) &&
      !areasNear(point).some(
        ({ points, box }) =>
          isInBox(point, box) &&
          (pointInRing(point, points) || distanceToRing(point, points) <= playReachM),
      )
    )
  }
  const far = new Set(rocks.filter(isFar))
  if (far.size <= budget) return [...rocks]
  const share = budget / far.size
  return rocks.filter(
    rock =>
      !far.has(rock) ||
      placeHash(Math.round(rock.x * 100), Math.round(rock.y * 100), thinningSalt, seed) < share,
  )
}

/** An even spread of numbers from 0 to 1. */
function placeHash(a: number, b: number, c: number, d: number): number {
  let hash =
    Math.imul(a, 668265261) ^
    Math.imul(b, 374761393) ^
    Math.imul(c, 2654435761) ^
    Math.imul(d, 2246822507)
  hash = Math.imul(hash ^ (hash >>> 15), 739982445)
  hash = Math.imul(hash ^ (hash >>> 12), 695872825)
  return ((hash ^ (hash >>> 15)) >>> 0) / 2 ** 32
}

/** Files shapes by the cells that their boxes meet, as far as there are rocks. */
function fileByCell<Item extends { box: AxisBox }>(
  items: readonly Item[],
  rocks: readonly CanvasRock[],
): (point: Point) => readonly Item[] {
  const cellOf = (value: number) => Math.floor(value / cellM)
  const cells = new Map<string, Item[]>(rocks.map(({ x, y }) => [`${cellOf(x)},${cellOf(y)}`, []]))
  const area = ringBounds(rocks.map(({ x, y }): Point => [x, y]))
  for (const item of items) {
    const { minX, minY, maxX, maxY } = item.box
    const lastColumn = cellOf(Math.min(maxX, area.maxX))
    const lastRow = cellOf(Math.min(maxY, area.maxY))
    for (let column = cellOf(Math.max(minX, area.minX)); column <= lastColumn; column++) {
      for (let row = cellOf(Math.max(minY, area.minY)); row <= lastRow; row++) {
        cells.get(`${column},${row}`)?.push(item)
      }
    }
  }
  return ([x, y]) => cells.get(`${cellOf(x)},${cellOf(y)}`) ?? []
}
