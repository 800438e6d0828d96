export interface GeoBox {
  minLon: number
  minLat: number
  maxLon: number
  maxLat: number
}

export interface OsmMapOptions {
  /** Do not read the host's cache. */
  fresh?: boolean
}

/** An element as the OpenStreetMap API's JSON gives it. */
export interface OsmElement {
  type: 'node' | 'way' | 'relation'
  id: number
  version: number
  tags?: Record<string, string>
  lat?: number
  lon?: number
  nodes?: number[]
  members?: { type: string; ref: number; role: string }[]
  [field: string]: unknown
}

export type OsmMapResult =
  | { ok: true; elements: OsmElement[]; fetchedAt: string }
  | {
      ok: false
      error: 'bad_bbox' | 'rate_limited' | 'too_many_nodes' | 'http'
      status: number
      retryAfter?: number
    }
