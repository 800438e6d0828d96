/** Map rows as they are stored: OpenStreetMap elements with their geometry written out. */
export type OsmTags = Record<string, string>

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
