/**
 * Draws map rows in metres around the course's centre, x to the east and y to the south, and
 * writes them as the map has them: degrees, ids and tables.
 */

import type { OsmElement, OsmMember, OsmPosition, OsmTags } from '../../course/catalogs/osm-element'
import { closeRing } from '../../course/geometry/canvas-geometry'
import { metresPerDegree, metresPerLonDegree } from '../../course/geometry/degree-length'
import type { Line, Point, Ring } from '../../course/geometry/point'
import type { Polygon } from '../../course/geometry/polygon-operations'
import { seededRandom } from '../../course/geometry/seeded-random'

export type MapTable =
  'roads' | 'water' | 'landcover' | 'trees' | 'infrastructure' | 'landmarks' | 'buildings' | 'golf'

export type MapDrawing = ReturnType<typeof mapDrawing>

/**
 * Each drawing has its own tables and id counter, shared by the functions it returns. They all
 * write through `add`, so rows stand in the order of the calls.
 */
export function mapDrawing(center: Point) {
  const tables: Record<MapTable, OsmElement[]> = {
    roads: [],
    water: [],
    landcover: [],
    trees: [],
    infrastructure: [],
    landmarks: [],
    buildings: [],
    golf: [],
  }
  const perLon = metresPerLonDegree(center[1])
  // Ids need eight digits, because `add` puts them behind four zeros to fill the last twelve
  // digits of a uuid.
  let lastId = 40_000_000
  const nextId = () => ++lastId

  // The map itself keeps seven decimals.
  const degrees = (value: number) => Math.round(value * 1e7) / 1e7
  // Latitude grows to the north while y grows to the south, hence the minus. Equal points give
  // equal degrees, so shared nodes stay shared after rounding.
  const lonLat = ([x, y]: Point): Point => [
    degrees(center[0] + x / perLon),
    degrees(center[1] - y / metresPerDegree),
  ]
  const geometry = (line: Line): OsmPosition[] =>
    line.map(point => {
      const [lon, lat] = lonLat(point)
      return { lat, lon }
    })
  const add = (table: MapTable, element: OsmElement) => {
    // The server keeps each water and each building once, for every course over it.
    const row = `00000000-0000-4000-8000-0000${element.id}`
    const own: Partial<Record<MapTable, OsmTags>> = {
      water: { 'teskgolf:water': row },
      buildings: { 'teskgolf:building': JSON.stringify({ id: row }) },
    }
    // The element's own tags come last and win over the generated ones. The caller gets the same
    // object that is in the table, so changing it changes the row.
    const added = { ...element, tags: { ...own[table], ...element.tags } }
    tables[table].push(added)
    return added
  }

  const area = (table: MapTable, tags: OsmTags, ring: Ring) =>
    add(table, { type: 'way', id: nextId(), geometry: geometry(closeRing(ring)), tags })
  // Member ways get ids but no rows of their own; their geometry exists only inside the relation.
  // They are numbered before the relation, whose id is therefore the highest.
  const relation = (table: MapTable, tags: OsmTags, outers: Ring[], inners: Ring[]) => {
    const member =
      (role: string) =>
      (ring: Ring): OsmMember => ({
        type: 'way',
        ref: nextId(),
        role,
        geometry: geometry(closeRing(ring)),
      })
    const members = [...outers.map(member('outer')), ...inners.map(member('inner'))]
    return add(table, {
      type: 'relation',
      id: nextId(),
      members,
      tags: { type: 'multipolygon', ...tags },
    })
  }

  return {
    tables,
    lonLat,
    area,
    relation,
    /** A way, or a relation when the polygon has holes. */
    polygon: (table: MapTable, tags: OsmTags, [outer, ...holes]: Polygon) =>
      holes.length > 0 ? relation(table, tags, [outer!], holes) : area(table, tags, outer!),
    node(table: MapTable, tags: OsmTags, point: Point) {
      const [lon, lat] = lonLat(point)
      return add(table, { type: 'node', id: nextId(), lat, lon, tags })
    },
    // Unlike `area`, this does not close the line.
    line(table: MapTable, tags: OsmTags, line: Line) {
      return add(table, { type: 'way', id: nextId(), geometry: geometry(line), tags })
    },
  }
}

export type Dice = ReturnType<typeof diceOf>

/**
 * Every throw advances one shared sequence, so the same seed repeats a result only when the calls
 * come in the same order and number.
 */
export function diceOf(seed: number) {
  const random = seededRandom(seed)
  return {
    between: (min: number, max: number) => min + random() * (max - min),
    chance: (part: number) => random() < part,
    // Needs at least one choice; an empty list gives undefined despite the type.
    pick: <T>(choices: readonly T[]): T => choices[Math.floor(random() * choices.length)]!,
    // Takes 32 throws. The two fixed digits mark version 4 and its variant, and the hyphens come
    // last so that the indexes count digits only.
    uuid() {
      const digits = Array.from({ length: 32 }, () => Math.floor(random() * 16).toString(16))
      digits[12] = '4'
      digits[16] = '8'
      return digits.join('').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
    },
  }
}

/** A rounded, uneven outline as greens, ponds and woods have. */
export function blob(dice: Dice, [x, y]: Point, width: number, height = width, nodes = 24): Ring {
  // Whole numbers of waves fit into one turn, so the outline closes without a step. Their sizes
  // are 0.11, 0.073 and 0.044, which keeps the radius between about 0.77 and 1.23.
  const turns = [2, 3, 5].map(waves => ({ waves, phase: dice.between(0, 7), size: 0.22 / waves }))
  return Array.from({ length: nodes }, (_, index): Point => {
    const angle = (index / nodes) * 2 * Math.PI
    const radius = turns.reduce(
      (sum, { waves, phase, size }) => sum + size * Math.sin(waves * angle + phase),
      1,
    )
    // Halved because width and height are full extents: a width of 30 reaches 15 m to each side
    // before the waves.
    const reach = radius / 2
    return [x + Math.cos(angle) * width * reach, y + Math.sin(angle) * height * reach]
  })
}

/**
 * Corners are turned around the centre by radians, with `width` along the direction of the turn.
 * As y points south, a positive turn is clockwise on the map.
 */
export function box([x, y]: Point, width: number, height: number, turn = 0): Ring {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  return [
    [-width / 2, -height / 2],
    [width / 2, -height / 2],
    [width / 2, height / 2],
    [-width / 2, height / 2],
  ].map(([dx, dy]): Point => [x + dx! * cos - dy! * sin, y + dx! * sin + dy! * cos])
}

/** The point some metres from one towards another. */
export function towards([x, y]: Point, [toX, toY]: Point, metres: number): Point {
  // For two equal points the length becomes 1, which returns the point itself instead of dividing
  // by zero. Negative metres lead away from the target.
  const length = Math.hypot(toX - x, toY - y) || 1
  return [x + ((toX - x) * metres) / length, y + ((toY - y) * metres) / length]
}
