/** Turning a course of the UE5 editor project into one of the studio. */
import type { GeoBox } from '../../bridge/types/map-data'
import type { LayoutHole, MappedShape } from './directory-course'
import type { LonLat, Ring } from './place'

/** Longitude, latitude and crown diameter in metres. */
export type TreeSpot = [lon: number, lat: number, crown: number]

export type JoinHole = { number: number; par: number; tees: LonLat[]; pins: LonLat[] }

export type JoinMap = {
  shapes: {
    id: string
    kind: string
    change: 'added' | 'replaced' | 'cut' | 'merged' | 'removed' | 'kept'
    rings: Ring[]
    /** The rings before a cut or a merge. */
    was?: Ring[]
  }[]
  holes: { now: JoinHole[]; after: JoinHole[] }
  trees?: { added: TreeSpot[]; removed: TreeSpot[] }
}

export type JoinPreview = {
  into: { id: string; name: string } | null
  /** Why it cannot join. */
  refused?: string | null
  /** Null when neither course has anything to draw here. */
  map: JoinMap | null
  /** `changeset`: a new version of the real course; else the player's draft on it. */
  filed: string
  missing: string[]
  layoutChanges: number
  trees: { theirs: number; replaced: number }
  buildings: number
}

export type WorldMap = {
  box: GeoBox
  features: { surface: string; rings: Ring[]; line?: boolean }[]
  points: { surface: string; at: LonLat }[]
  trees: TreeSpot[]
}

export type DesignVersions = {
  versions: {
    versionNumber: number
    at: string
    holesLaidOut: number | null
    shapes: number | null
    lastImport: boolean
  }[]
  /** Changes made to the course since it was converted. */
  changesSince: number
}

export type DesignDrawing = {
  center: { lon: number; lat: number }
  areas: Ring[][]
  shapes: MappedShape[]
  trees: TreeSpot[]
  holes: LayoutHole[]
}

export type ConvertedState = { converted: { id: string; kept: boolean } | null }
