/** What the directory holds about one course: its card, its holes, its editor records. */

import type { HoleElement, LaidHole } from '../../course/draft/card/hole-edits'
import type { DraftChange, NewHole } from '../../course/draft/changes/draft-change'
import type { Frame } from '../../course/geometry/frame'
import type { HoleLayout } from '../../course/layout/layout-document'
import type { SourceUnit } from '../../course/sources/document/prepared-sources'
import type { StoredScenery } from '../../course/sources/map/scenery'
import type { CourseSources } from '../../course/sources/trace/sources-from-rows'
import type { CourseHole, CourseRows, TraceInput } from '../../course/sources/trace/trace-input'
import type { CardHole, CourseCard } from './courses'
import type { Buildable, Footprint, OsmCourseType, OsmFreshness } from './directory'
import type { LatLon, LonLat, Ring } from './place'
import type { MetreOffset, TerrainCanvas } from './terrain-canvas'

export type DirectoryCourse = CourseCard & {
  id: string
  backCourseId?: string | null
  title: string
  favourited?: boolean
  playableHoles?: number | null
  physicalHoles?: number | null
  notPlayableReason?: string | null
  buildable?: Buildable | null
  partialCard?: { holes: number; atLeast: number } | null
  osm?: { osmType: OsmCourseType; osmId: number } | null
  osmFreshness?: OsmFreshness | null
  footprint?: Footprint | null
  cityCenter?: LatLon | null
}

export type { HoleElement }

export type LayoutHole = LaidHole & {
  playLine?: LonLat[]
  yardages?: { tee: string; yards: number }[]
}

export type MappedShape = {
  /** The value of the OpenStreetMap key `golf`. */
  golf: string
  rings: Ring[]
  /** False for lines. */
  closed: boolean
}

export type PenaltyArea = {
  key: string
  name?: string
  hazardType: string
  polygons: { outer: Ring; holes: Ring[] }[]
}

export type DirectoryHoleLayout = {
  isPracticeFacility?: boolean
  center: { lon: number; lat: number }
  holes: LayoutHole[]
  tees?: string[]
  teeColors?: Record<string, string>
  /** The course's built canvas, when there is one. */
  canvas?: TerrainCanvas | null
  surveyOffset?: MetreOffset | null
  shapes: MappedShape[]
  penaltyAreas: PenaltyArea[]
}

export type EditableHole = NewHole & { id: string; parSource?: string | null }

export type RatingField = `${'men' | 'women'}${
  | 'CourseRating'
  | 'SlopeRating'
  | 'FrontRating'
  | 'FrontSlope'
  | 'BackRating'
  | 'BackSlope'}`

export type EditableTee = Partial<Record<RatingField, number | null>> & {
  id: string
  name: string | null
  isCombo: boolean
  /** `derived` for a tee measured from the map. */
  source?: string | null
  sourceName?: string | null
  colorHex?: string | null
  totalYards?: number | null
  /** Figures the game uses where the club published none. */
  inUse?: Record<string, number | null>
}

export type UserBuiltCourse = { projectId?: string }

export type EditableCard = {
  courseId: string
  title: string
  /** Also found inside `course`, depending on the server. */
  userBuilt?: UserBuiltCourse | null
  course: {
    id: string
    name: string
    clubId: string | null
    altitudeM: number | null
    windTowardDeg: number | null
    designer: string | null
    isFantasy: boolean
    position: LatLon | null
    isPracticeFacility?: boolean
    isNine?: boolean
    nineUsage?: {
      eighteensWith: string[]
      rounds: number
      records: number
      events: number
      builds: number
    }
    userBuilt?: UserBuiltCourse | null
    /** `imagery` is set once the aerial pictures are stored. */
    terrain?: { build: 'built' | 'building' | 'not_built'; imagery?: unknown } | null
  }
  club: {
    id: string
    name: string | null
    address: string | null
    cityId: string | null
    city: string | null
    state: string | null
    country: string | null
    courses: unknown[]
  } | null
  holes: EditableHole[]
  tees: EditableTee[]
  yardages: {
    id: string
    teeId: string
    holeId: string
    yardage: number | null
    par?: number | null
    playsFromTeeId?: string | null
  }[]
  /** Corrections sent but not yet published. */
  pending: {
    targetTable: string
    targetId: string
    targetKey: string
    value: unknown
    valueLabel?: string | null
  }[]
}

/** What a course is drawn from, and what its card says. */
export type EditorInput = Omit<TraceInput, 'holes'> & {
  title: string
  holes: (CourseHole & Pick<CardHole, 'yardages'>)[]
}

export type ReadyEditorRecord = {
  state: 'ready'
  courseId: string
  revision: string
  input: EditorInput
  frame: Frame
  canvas?: TerrainCanvas | null
  layouts: HoleLayout[]
  /** By look field: of the approved course, and as the course shows now. */
  look: { approved: Record<string, string>; shown: Record<string, string> }
  /** Units of the slot `referenceImages`. */
  referenceImages?: SourceUnit[]
}

/** The record the course editor opens; only a `ready` one holds the course. */
export type EditorRecord =
  | ReadyEditorRecord
  | { state: 'capturing' | 'waiting' | 'failed'; courseId: string; reason?: string }

export type CaptureProgress = {
  step: 'layouts' | 'world'
  percent: number
  detail?: string
  startedAt?: string
  stepStartedAt?: string
}

/** A shape that other courses draw too. */
export type SharedShape = { courses: { id: string; name: string }[] }

export type ReadyShapes = CourseRows & {
  state: 'ready'
  revision: string
  scenery: StoredScenery | null
  /** By the id of the shape. */
  sharedShapes: Record<string, SharedShape>
}

export type CapturedShapes = ReadyShapes | UnreadyShapes

export type UnreadyShapes =
  /** `preparing` or another word for not yet. */
  | { state: 'preparing' | 'queued'; progress?: CaptureProgress }
  | { state: 'failed'; reason: string }

/** Heights that players changed, on a world-wide grid of blocks of some 4 m. */
export type StoredGroundBlock = {
  row: number
  col: number
  /** The survey that the heights differ from. */
  terrainId: string
  /** 256 values, row by row from the south-west, or none for the ground as surveyed. */
  deltasCm: number[]
}

export type ReferenceImageRecord = {
  fileName: string
  contentType: string
  fileSizeBytes: number
}
export type ReferenceImageUpload = { uploadUrl: string; objectKey: string }

export type CanopyOffset = {
  /** Metres east and north at which the canopy trees are laid. */
  laid?: { x: number; y: number }
  player: { x: number; y: number } | null
  stored: boolean
}

export type DraftBatches = readonly (readonly DraftChange[])[]

export type EditorDraftReply = {
  draft: { baseRevision: string; batches: DraftBatches; updatedAt: string } | null
  revision: string
}
export type EditorDraftRecord = { baseRevision: string; batches: DraftBatches }
/** Keeps the stored draft's first `keep` batches, if its stamp is still `since`. */
export type EditorDraftPatch = {
  baseRevision: string
  since: string
  keep: number
  append: DraftBatches
}
export type DraftSaved = { updatedAt: string }

export type ChangesetRecord = {
  baseRevision: string
  comment?: string
  changes: readonly DraftChange[]
  live?: CourseSources
}
export type ChangesetReply = { revision: string; version: number }

export type Provenance = {
  course: Record<string, unknown>
  club: Record<string, unknown> | null
  osm: Record<string, unknown> | null
  osmPlace: Record<string, unknown> | null
  footprint: Record<string, unknown> | null
  overrides: Record<string, unknown>[]
  holes: {
    total: number
    routingSources: unknown
    selectedBy: unknown
    nines: { name: string; position: number; mapped: unknown }[]
    parMismatches: unknown
    lengthMismatches: unknown
  }
  tees: {
    gender: string
    ord: number
    name: string
    courseRating: number | null
    slopeRating: number | null
    totalYards: number | null
    parTotal: number | null
    source: string
  }[]
  counts: Record<string, number>
}

/** What is seen from the course's own points, and the surroundings sized by it. */
export type FootprintViewState = {
  points: unknown[]
  settings: Record<string, unknown>
  playKey: string
  surroundings: {
    mode: 'auto' | 'manual'
    innerMeters: number
    outerMeters: number
    horizonMeters: number | null
  }
  view: {
    extentMeters: number
    horizonSideMeters: number
    detail: Ring
    stale: boolean
  } | null
  built: { current: boolean; extentMeters: number; horizonMeters: number | null } | null
}

export type FootprintViewRecord = {
  playKey: string
  observers: unknown
  settings: unknown
  detail: { ring: Ring }
  horizon: { ring: Ring }
}
