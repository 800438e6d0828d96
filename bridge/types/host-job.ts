/** What pages learn of the host's long jobs. */
import type { SyncResult } from './sync'
import type { TerrainJobPayload, TerrainJobResult } from './terrain'
import type {
  CourseVersions,
  CustomAssetExportResult,
  MigrateCourseResult,
  PublishResult,
  RecookOutcome,
  Ue5ExportResult,
} from './ue5'

/** Each kind of job with its answer. */
export type HostJobAnswers = {
  gameSync: SyncResult
  projectSync: SyncResult
  export: Ue5ExportResult
  duplicate: CourseVersions
  assetExport: CustomAssetExportResult
  migration: MigrateCourseResult
  publish: PublishResult
  restore: CourseVersions
  upgradeRebuild: { outcomes: RecookOutcome[] }
  upgradePublish: { outcomes: RecookOutcome[] }
  terrain: TerrainJobResult
}

export type HostJobKind = keyof HostJobAnswers

export type HostJob = {
  id: number
  kind: HostJobKind
  courseId?: string
  /** What it works on, as players know it: a course's title, or the name of a plugin or package. */
  subject?: string
  /** The plugins and packages that it reads or writes. */
  files?: readonly string[]
  /** What a terrain job was asked for, but for its surveys: its steps follow from it. */
  payload?: TerrainJobPayload
  /** The user who was signed in when it began. */
  account?: string
  /** One that has ended is listed until a page of that user is told how. */
  hasEnded: boolean
  /** The first and the latest word on each of its steps, and the last lines of its log. */
  news: HostJobNews[]
}

export type HostJobNews<Word = unknown> = {
  /** In milliseconds since 1970. */
  at: number
  /** The payload of the job's progress event. */
  word: Word
}
