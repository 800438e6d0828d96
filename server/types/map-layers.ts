import type { GeoBox } from '../../bridge/types/map-data'
import type { CrownExtractResult } from '../../bridge/types/terrain'
import type { TreeMixEntry } from '../../course/catalogs/trees/tree-mix'
import type { RockRecord } from '../../course/draft/plants/rock-edits'
import type { TreeTileText } from '../../course/sources/trace/trace-input'
import type { Ring } from './place'

/** What is known of the trees within a box, as the server measured them. */
export type TreeStoreRecord = GeoBox & { [field: string]: unknown }

export type TreeBlock = { tiles: TreeTileText[]; stores?: TreeStoreRecord[] }

export type TreeArea = {
  id: string
  /** Each an outer ring and its holes; rings repeat their first point. */
  polygons: Ring[][]
  spacingM: number | null
  measuredSpacingM: number | null
  mix: TreeMixEntry[] | null
  source: string
  title: string | null
}

export type MapRock = RockRecord

/** `window` comes back unchanged with the crowns, which shows that the course has not moved. */
export type TreeStore = { stored: boolean; extractBox?: GeoBox; window?: unknown }

export type CrownContribution = Omit<CrownExtractResult, 'box'> & { window: unknown }
