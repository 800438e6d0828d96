export interface EngineDetection {
  found: boolean
  enginePath: string | null
  version: string | null
  patchVersion: number | null
  source: 'override' | 'registry' | 'default' | 'fake' | 'none'
}

export interface PickEngineResult {
  canceled: boolean
  saved: boolean
  engine: EngineDetection
}

export interface LinuxSupport {
  supported: boolean
  enginePath: string | null
}

export interface EditorLaunchResult {
  launched: boolean
  error?: string
}

export interface ExportZipEntry {
  path: string
  fileName: string
  sizeBytes: number
  modifiedMs: number
}

export interface PublishResult {
  ok: true
  courseId: string
  courseTitle: string
  platforms: string[]
}

export interface PublishProgress {
  phase: 'idle' | 'reading' | 'splitting' | 'uploading' | 'completing' | 'done'
  filesDone: number
  filesTotal: number
  bytesDone: number
  bytesTotal: number
  message?: string
  currentFile?: string
}

export interface CoursePluginVersion {
  plugin: string
  versionNumber: number
  createdAt: string
}

export interface CourseVersions {
  versions: CoursePluginVersion[]
}

export interface RemovedCourseFiles {
  removedPlugins: string[]
  removedZips: number
}

export interface Ue5ExportResult {
  ok: boolean
  zipName?: string | null
  cancelled?: boolean
  error?: string
}

export interface OldCourse {
  plugin: string
  name: string
  mapPackagePath: string
  /** The course is already a plugin with its own level. */
  migrated: boolean
}

export interface MigrateCourseResult {
  ok: boolean
  plugin?: string | null
  holes?: number | null
  cancelled?: boolean
  error?: string
}

export interface CustomAssetManifest {
  canvasSizeM: number
  [field: string]: unknown
}

export interface CustomAssetExportResult {
  ok: boolean
  manifest: CustomAssetManifest | null
  reused: boolean
  cancelled: boolean
  error?: string
}

export interface Ue5JobRecord {
  courseId: string
  kind: 'export'
  state: 'running' | 'finished' | 'cancelled' | 'error'
  error?: string
  stepTimeline: { id: string; at: number }[]
  logs: string[]
  startedAt: number
}

export interface Ue5ProgressEvent {
  phase:
    | 'exporting'
    | 'done'
    | 'error'
    | 'cancelled'
    | 'transferring'
    | 'migrating'
    | 'recording'
    | 'importing'
  stepId?: 'boot' | 'cook'
  message?: string
  logLine?: string
  error?: string
}

export interface DownloadedSource {
  plugin: string
  installDir: string
  /** Null when the project's engine doesn't tell. */
  engineVersion: string | null
  /** The source lies in the legacy project. */
  legacy: boolean
  alreadyPresent: boolean
}

export type RecookMethod = 'source' | 'pak'

export interface RecookCandidate {
  courseId: string
  courseTitle: string
  versionId: string
  versionNumber: number
  /** Null when nobody noted which engine cooked the version. */
  engineVersion: string | null
  upToDate: boolean
  canAutoUpgrade: boolean
  canPakRebuild: boolean
  hasLocalPlugin: boolean
  downloadedSource?: DownloadedSource
  pendingPlugin?: string
  pendingMethod?: RecookMethod
  preparedAt?: string
}

export interface RecookScan {
  targetEngine: string
  items: RecookCandidate[]
}

export interface RecookOutcome {
  courseId: string
  courseTitle: string
  ok: boolean
  plugin?: string
  prepared?: boolean
  asNewVersion?: boolean
  rescued?: boolean
  rescuedMeshes?: number
  rescuedActors?: number
  /** Published: the server has a new version of the course. */
  newVersion?: boolean
  error?: string
}

export interface RecookProgressEvent {
  phase: 'start' | 'line' | 'courseDone' | 'done'
  total: number
  index?: number
  courseId?: string
  courseTitle?: string
  line?: string
  outcome?: RecookOutcome
}
