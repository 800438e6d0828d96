import type { LayoutFeature, LayoutLayer } from '../../course/layout/layout-document'

/** A colour of 0 to 1 in each part. */
export type TeeColor = { r: number; g: number; b: number; a?: number }

export type TeeBox = {
  teeId: string
  color: TeeColor
  isCombo?: boolean
  courseRating?: number | null
  slopeRating?: number | null
}

export type CardHole = {
  number: number
  par: number
  parWomen?: number | null
  handicapIndex?: number | null
  handicapIndexWomen?: number | null
  yardages: {
    teeId: string
    yardage: number | null
    scorecardYardage?: number | null
    par?: number | null
  }[]
}

export type CourseCard = { holes: CardHole[]; teeBoxes: TeeBox[] }

export type PublishedCourse = CourseCard & {
  id: string
  title: string
  directoryCourseId?: string | null
  courseImageUrl?: string | null
}

export type CourseReply = { course: PublishedCourse }
export type CourseList = { items: PublishedCourse[]; total: number }

export type CourseListOptions = {
  limit?: number
  offset?: number
  sort?: string
  search?: string
}

export type BuildMap = {
  features?: LayoutFeature[]
  layers?: LayoutLayer[]
  canvasSizeMeters?: number
}

export type CourseRecords = {
  presetName: string
  entries: {
    rank: number
    displayName: string
    teeId: string
    strokes: number
    toPar: number
    roundId: string
  }[]
}

export type CourseFile = { name: string; type: string; size: number }

export type PresignedUpload = {
  uploadUrl: string
  method: string
  requiredHeaders: Record<string, string>
  /** Names the file when the server is told of it. */
  objectKey: string
}

/** A field without a value is left out. */
export type NewCourseVersion = {
  courseId: string
  /** The main package. */
  objectKey: string
  windowsObjectKey?: string
  linuxObjectKey?: string
  macObjectKey?: string
  sourceObjectKey?: string
  engineVersion?: string
  autoMigrated?: boolean
  migratedFromEngineVersion?: string
  migratedFromVersionId?: string
  title: string
  courseLocation?: string
  courseElevation: number | null
  teeBoxes?: unknown[]
  holes?: unknown[]
}

/** A course's live version, which a newer engine may need anew. */
export type UpgradeCandidate = {
  courseId: string
  courseTitle: string
  versionId: string
  versionNumber: number
  engineVersion?: string | null
  hasSourceArchive?: boolean
}

/** The plugin of the editor project that a course was brought into. */
export type CoursePluginRecord = { plugin: string; defpath: string; holes: number }

export type PublishedVersion = {
  id: string
  versionLabel: string
  isActive: boolean
  engineVersion?: string
  autoMigrated: boolean
  migratedFromEngineVersion?: string
  platforms: { platform: string; fileName: string; fileSizeBytes?: number }[]
  fileName: string
  fileSizeBytes: number
  createdAt: string
  hasSourceArchive: boolean
}
