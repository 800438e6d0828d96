/**
 * The ground everywhere around the generated course, as one formula: rolling land that falls to
 * the river, level lakes, and greens raised above their fairways. Whatever needs heights there,
 * from a survey file to a hillshade, takes them from here.
 */

import { ringCentroid } from '../../course/geometry/canvas-geometry'
import { metresPerDegree, metresPerLonDegree } from '../../course/geometry/degree-length'
import { outlineDistance } from '../../course/geometry/outline-distance'
import type { Line, Point, Ring } from '../../course/geometry/point'
import { pointInRing } from '../../course/geometry/point-in-ring'
import { plannedHoles, plannedLakes } from './course-plan'
import { diceOf } from './map-drawing'

/** Metres above the sea. */
export type GroundHeight = (lon: number, lat: number) => number

/**
 * Metres 0, 0 in this file. A drawing has to be centred on the same point for its greens and lakes
 * to lie on these heights.
 */
export const worldCentre: Point = [8.9127, 49.1344]

const greenReachM = 34
const greenFlatM = 17
const bankM = 16

/** Ground that was shaped, blended into the land around it. */
type Shaped = { middle: Point; reachM: number; heightAt(point: Point, landHeight: number): number }

/**
 * Side of the lookup squares. It affects speed only, since a shape is entered in each square it
 * can reach.
 */
const cellM = 64

/**
 * Plans the course again from the seed, holes before lakes as `drawGolf` does, then indexes the
 * shaped ground by square so that a height asks only the shapes nearby.
 */
export function groundHeights(seed = 1): GroundHeight {
  const dice = diceOf(seed)
  const greens = plannedHoles(dice).map(({ line }) => shapedGreen(line))
  const lakes = plannedLakes(dice).map(({ shore, islands }) => shapedLake(shore, islands))
  const cells = new Map<string, Shaped[]>()
  const cellOf = (metres: number) => Math.floor(metres / cellM)
  for (const shaped of [...greens, ...lakes]) {
    const [x, y] = shaped.middle
    // A green at x = 100 reaches from 66 to 134 m and so enters columns 1 and 2. A lookup then
    // needs only the one square its point is in.
    for (let column = cellOf(x - shaped.reachM); column <= cellOf(x + shaped.reachM); column++) {
      for (let row = cellOf(y - shaped.reachM); row <= cellOf(y + shaped.reachM); row++) {
        const key = `${column},${row}`
        cells.set(key, [...(cells.get(key) ?? []), shaped])
      }
    }
  }

  return (lon, lat) => {
    // Reverses `lonLat` of the map drawing: y grows to the south, and a degree of longitude has
    // its length at the centre everywhere.
    const x = (lon - worldCentre[0]) * metresPerLonDegree(worldCentre[1])
    const y = (worldCentre[1] - lat) * metresPerDegree
    const height = land(x, y)
    if (Math.abs(x) > 1000 || Math.abs(y) > 1000) return height
    const near = cells.get(`${cellOf(x)},${cellOf(y)}`) ?? []
    // Each shape blends over the height left by the one before. Lakes come after greens, so water
    // stays level even where a green reaches it.
    return near.reduce((found, shaped) => shaped.heightAt([x, y], found), height)
  }
}

/** Two in a hundred from back to front, with a ridge across it. */
function shapedGreen(line: Line): Shaped {
  const [x, y] = line.at(-1)!
  // The last two nodes give the direction of play and must differ, as their distance is a divisor
  // below.
  const [fromX, fromY] = line.at(-2)!
  const length = Math.hypot(x - fromX, y - fromY)
  const level = land(x, y) + 0.9
  return {
    middle: [x, y],
    reachM: greenReachM,
    heightAt([px, py], height) {
      const distance = Math.hypot(px - x, py - y)
      // Distance along the direction of play: negative in front of the middle, positive behind it.
      const along = ((px - x) * (x - fromX) + (py - y) * (y - fromY)) / length
      const top = level + along * 0.02 + 0.12 * Math.sin(along / 4 + x)
      // Up to 17 m from the middle only the green counts, and from 34 m only the land. At 25.5 m
      // it is half of each.
      return mix(top, height, smooth((distance - greenFlatM) / (greenReachM - greenFlatM)))
    },
  }
}

function land(x: number, y: number): number {
  const hills = 9 * Math.sin(x / 520 + 0.6) * Math.cos(y / 610) + 4 * Math.sin(x / 170 + y / 230)
  const humps = 1.1 * Math.sin(x / 47) * Math.sin(y / 53 + 1) + 0.25 * Math.sin(x / 13 + y / 17)
  // Distance east of a river that winds around x = -1500. The valley is 16 m deep there and about
  // 5.9 m at 280 m away.
  const toRiver = x + 1500 - 110 * Math.sin(y / 420)
  return 152 + hills + humps - 16 * Math.exp(-((toRiver / 280) ** 2))
}

function shapedLake(shore: Ring, islands: Ring[]): Shaped {
  const middle = ringCentroid(shore)
  const toShore = outlineDistance(shore)
  const dry = islands.map(ring => ({ ring, distance: outlineDistance(ring) }))
  // Measured from the lowest shore node, so the water lies below the land at every node of the
  // shore.
  const level = Math.min(...shore.map(([x, y]) => land(x, y))) - 0.8
  // Zero on water, otherwise the distance to the nearest edge of the shore or of the island the
  // point is on. Banks therefore rise on islands too.
  const fromWater = (point: Point) => {
    if (!pointInRing(point, shore)) return toShore(point)
    return dry.find(({ ring }) => pointInRing(point, ring))?.distance(point) ?? 0
  }
  return {
    middle,
    reachM: bankM + Math.max(...shore.map(([x, y]) => Math.hypot(x - middle[0], y - middle[1]))),
    heightAt: (point, height) => mix(level, height, smooth(fromWater(point) / bankM)),
  }
}

const mix = (a: number, b: number, share: number) => a + (b - a) * share
/**
 * Clamps to 0 and 1 and flattens out at both ends, so blended ground meets its surroundings
 * without a crease.
 */
function smooth(value: number): number {
  const t = Math.min(1, Math.max(0, value))
  return t * t * (3 - 2 * t)
}
