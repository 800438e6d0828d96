/** The elevation surveys of the stand-in world, each a set of square files. */
import type { Point } from '../../course/geometry/point'
import { writeGeoTiff } from './geotiff'
import { groundHeight, projectionOf, surveyGround } from './ground'

interface Survey {
  name: string
  /** Left out where the files don't name their reference system. */
  crs?: number
  definition: string
  /** Sides of a file and of a cell in metres. */
  side: number
  cell: number
}

export const surveys = {
  heathland: {
    name: 'TL_Heathland_2024_utm32n',
    crs: 32632,
    definition: '+proj=utm +zone=32 +datum=WGS84 +units=m',
    side: 1000,
    cell: 1,
  },
  /**
   * On an older datum, whose coordinates lie a hundred metres beside today's. Its files don't
   * say so: only their listing does.
   */
  national: {
    name: 'National height model',
    definition:
      '+proj=tmerc +lat_0=0 +lon_0=9 +k=1 +x_0=3500000 +y_0=0 +ellps=bessel +towgs84=598.1,73.7,418.2,0.202,0.045,-2.455,6.7 +units=m',
    side: 2000,
    cell: 2,
  },
} as const satisfies Record<string, Survey>

export type SurveyName = keyof typeof surveys

export interface SurveyFile {
  /** Such as "heathland_512_5446.tif": how many files east and north of the grid's origin. */
  fileName: string
  ring: Point[]
}

/** The files of a survey that touch a box in degrees. */
export function surveyFilesOver(
  name: SurveyName,
  [west, south, east, north]: readonly [number, number, number, number],
): SurveyFile[] {
  const { definition, side } = surveys[name]
  const { fromDegrees, toDegrees } = projectionOf(definition)
  const corners = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
  ].map(corner => fromDegrees(corner as Point))
  const squares = (axis: 0 | 1) => {
    const values = corners.map(corner => Math.floor(corner[axis] / side))
    const [first, last] = [Math.min(...values), Math.max(...values)]
    return Array.from({ length: last - first + 1 }, (_, index) => first + index)
  }
  return squares(1).flatMap(row =>
    squares(0).map(column => ({
      fileName: `${name}_${column}_${row}.tif`,
      ring: [
        [column, row],
        [column + 1, row],
        [column + 1, row + 1],
        [column, row + 1],
        [column, row],
      ].map(([x, y]) => toDegrees([x! * side, y! * side])),
    })),
  )
}

export function surveyFile(fileName: string): Uint8Array | undefined {
  const [, name, column, row] = /^([a-z]+)_(\d+)_(\d+)\.tif$/.exec(fileName) ?? []
  if (!name || !Object.hasOwn(surveys, name)) return undefined
  const { definition, crs, side, cell }: Survey = surveys[name as SurveyName]
  const corner: Point = [Number(column) * side, (Number(row) + 1) * side]
  const { toDegrees } = projectionOf(definition)
  const grid = surveyGround(toDegrees, corner, cell, side / cell)
  return writeGeoTiff(grid, { ...(crs && { crs }), corner, cell: [cell, cell] })
}

const worldCells = 1200

/** A degree of the heights that are open for the whole world; the name ends in its corner. */
export function worldHeightsFile(name: string): Uint8Array | undefined {
  const [, ns, lat, ew, lon] = /_([NS])(\d\d)_00_([EW])(\d{3})_00_DEM/.exec(name) ?? []
  if (!lat || !lon) return undefined
  const south = Number(lat) * (ns === 'N' ? 1 : -1)
  const west = Number(lon) * (ew === 'E' ? 1 : -1)
  const heights = new Float32Array(worldCells * worldCells)
  for (let index = 0; index < heights.length; index++) {
    heights[index] = groundHeight(
      west + (index % worldCells) / worldCells,
      south + 1 - Math.floor(index / worldCells) / worldCells,
    )
  }
  const cell = 1 / worldCells
  const corner: Point = [west - cell / 2, south + 1 + cell / 2]
  return writeGeoTiff(
    { width: worldCells, height: worldCells, heights },
    { crs: 4326, corner, cell: [cell, cell] },
  )
}
