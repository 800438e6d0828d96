export type HistoryChange = {
  id: string
  table: string
  field: string
  /** `setField`, `add`, `remove`; for trees and rocks also `move` and others. */
  kind: string
  before?: unknown
  after?: unknown
  /** Words the server adds for what the change is about. */
  subject?: {
    fromName?: string
    toName?: string
    title?: string
    key?: string
    holeNumber?: number
    elementKind?: string
    label?: string
    kind?: string
  }
  targetId?: string
  reverted?: boolean
}

export type CourseVersion = {
  changesetId: string
  version: number
  source: 'player' | 'osm' | 'seed' | 'revert'
  author: string
  authorId?: string
  publishedAt: string
  comment?: string
  /** Made from another course of the club, listed for its changes to the club. */
  otherCourse?: { name?: string }
  changes: HistoryChange[]
}

/** Newest first; `next` leads to older versions and is missing on the last page. */
export type HistoryPage = { items: CourseVersion[]; next?: string }

export type PutBackResult = {
  reverted: number
  failed: number
  /** Left alone, because a later version changed the same thing. */
  refused: { changeId: string; version: number; author: string }[]
}

export type OsmDifference = {
  featureId: string
  slot: string
  osmRef: string
  /** Null when the feature was removed here. */
  field: string | null
  value: unknown
  osm: unknown
}
