export interface LiveStudioPayload {
  ground?: string | null
  shapes?: string | null
  trees?: Uint8Array | null
  scenery?: Uint8Array | null
  rocks?: string | null
  imagery?: string | null
  waterEdges?: string | null
  /** A list of `ShapeNameInGame`. */
  shapeNames?: string | null
}

/** The game calls a shape as it was named when it loaded the course; the id stays the same. */
export interface ShapeNameInGame {
  id: string
  name: string
}

/** The first live-edit files of an edit launch. */
export interface LivePayload {
  layoutJson: string
  layoutShapes: Uint8Array
  /** As UTF-8, which takes the page a fraction of the time of a text. */
  layoutSvg: string | Uint8Array
  lookJson?: string
  studio?: LiveStudioPayload
}

export interface GameLaunchOptions {
  courseId?: string
  directoryCourseId?: string
  backDirectoryCourseId?: string
  editMode?: boolean
  viewOnly?: boolean
  live?: LivePayload
  tournamentRoundId?: string
  challengeRunId?: string
}

export interface GameLaunchResult {
  launched: boolean
  error?: string
  /** `loginRefusedCode` where the player has to sign in again first. */
  code?: string
}

export interface GameAccount {
  userId: string
  accessToken: string
  /** As the launcher shows it. */
  name: string
}

/** Where the game's `Saved` folder was found. */
export type GameTarget = 'installed' | 'dev-package'

export type LiveWriteResult =
  { ok: true; livePath: string; stampMs: number } | { ok: false; error: string }

export type StageRuntimeCourseResult =
  { ok: true; zipPath: string; target: GameTarget } | { ok: false; error: string }

export interface GameEditSession {
  state: 'ready' | 'failed' | 'loading' | null
  writtenAtMs?: number
  reason?: string
  phase?: string
  percent?: number
  process?: { running: true } | { running: false; exitCode: number | null }
}

/** What the game reports it has applied; passed to the page unchanged. */
export interface GameApplied {
  layout?: { stampMs?: number; doneMs?: number; error?: string }
  surfaces?: { stampMs?: number; doneMs?: number; tiles?: number; error?: string }
  progress?: { stampMs?: number; phase?: string; tilesDone?: number; tilesTotal?: number }
  [field: string]: unknown
}

export interface GameEditRecord {
  seq: number
  kind: string
  [field: string]: unknown
}

/** What the player did in the game, and no page has taken into a draft yet. */
export interface UntakenGameEdits {
  edits: GameEditRecord[]
  /** What the edits call the shapes, once the game has closed. */
  shapeNames?: ShapeNameInGame[] | undefined
  /** Says which were taken, when they are of an earlier game than the last one. */
  aside?: string
  /** Others have to wait until the game that is open has closed. */
  moreLater?: boolean
}

export interface DroppedGameEdit {
  seq: number
  reason: string
}

export interface TestInstall {
  courseId: string
  dirName: string
  installDir: string
  sourceZip: string
  installedAt: string
}

export type TestInstallResult =
  | { ok: true; installDir: string; courseName: string; target: GameTarget }
  | { ok: false; error: string }

export interface TestInstallList {
  ok: true
  target?: GameTarget
  installs: TestInstall[]
}

export interface UninstallTestCourseResult {
  ok: boolean
  removed: number
  error?: string
}

export interface SwingClip {
  path: string
  url: string
  trackPath: string
  drawingPath: string
  camera: string
  view: string
  shotId: string
  ball: { speed: number; hla: number; vla: number; totalSpin: number; spinAxis: number }
}

export interface SwingClipList {
  ok: boolean
  clips: SwingClip[]
  error?: string
}

export type ClipTextResult = { ok: true; json: string } | { ok: false; error: string }
