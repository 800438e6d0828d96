import type { Line } from '../geometry/point'

/** Map rows as they are stored: OpenStreetMap elements with their geometry written out. */
export type OsmTags = Readonly<Record<string, string>>

export type OsmPosition = { lat: number; lon: number }

export type OsmMember = {
  type: string
  ref?: number | string
  role?: string
  geometry?: OsmPosition[]
}

export type OsmElement = {
  type: string
  /** Missing on elements that come from elsewhere than OpenStreetMap. */
  id?: number | string
  osmRef?: string
  overtureId?: string
  lat?: number
  lon?: number
  geometry?: OsmPosition[]
  members?: OsmMember[]
  tags?: OsmTags
}

/** Gives the elements of one named layer, such as "roads" or "golf". */
export type LayerSource = (layer: string) => Promise<{ elements: OsmElement[] }>

/**
 * The geometry as [longitude, latitude] points. Map extracts leave holes where a way runs out
 * of their box, so positions without numbers are passed over.
 */
export function osmPoints(geometry: readonly (OsmPosition | null)[] | null | undefined): Line {
  const points: Line = []
  if (!Array.isArray(geometry)) return points
  for (const position of geometry) {
    const lon = position?.lon
    const lat = position?.lat
    if (Number.isFinite(lon) && Number.isFinite(lat)) points.push([lon, lat])
  }
  return points
}

export const positionsOf = (points: Readonly<Line>): OsmPosition[] =>
  points.map(([lon, lat]) => ({ lon, lat }))

/** At least a triangle, with its first point repeated at the end. */
export function isClosedRing(points: Readonly<Line>): boolean {
  const first = points[0]
  const last = points.at(-1)
  return points.length >= 4 && first![0] === last![0] && first![1] === last![1]
}
