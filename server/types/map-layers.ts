import type { GeoBox } from '../../bridge/types/map-data'
import type { LonLat, Ring } from './place'

export type StoredTreeTile = {
  tileY: number
  tileX: number
  /** A tree tile in base64. */
  trees: string
  osmIds: unknown
  taxa: unknown
}
export type TreeBlock = { tiles: StoredTreeTile[]; stores?: unknown }

export type TreeArea = {
  id: string
  polygons: Ring[][]
  spacingM: number | null
  measuredSpacingM: number | null
  mix: string | null
  source: string
  title: string | null
}

export type MapRock = {
  /** Null for a laid rock. */
  id: string | null
  lon: LonLat[0]
  lat: LonLat[1]
  diameterM: number
  heightM: number
  yawDeg: number
  kind?: string
  lengthM?: number
  source: string
  sourceRef?: string
}

/** `window` comes back unchanged with the crowns, which shows that the course has not moved. */
export type TreeStore = { stored: boolean; extractBox?: GeoBox; window?: unknown }

export type CrownContribution = {
  window: unknown
  covered: boolean
  readMs: number
  ms: number
  crownsBase64: string
}
