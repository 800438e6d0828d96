/**
 * The one table of what page and host may say to each other. The host's
 * registry, the bridge script, the pages and the tests' fake bridge all derive
 * from it: change a row and the compiler finds every caller.
 */
import type { PlatformName } from './platform'
import type { AppInfo, AppUpdateStatus, CourseLink, TelemetryPageEvent } from './types/app'
import type { AddonInstallOutcome, AssetInbox, BlenderAddonStatus } from './types/assets'
import type {
  ClipTextResult,
  DroppedGameEdit,
  GameAccount,
  GameApplied,
  GameEditSession,
  GameLaunchOptions,
  GameLaunchResult,
  LiveStudioPayload,
  LiveWriteResult,
  StageRuntimeCourseResult,
  SwingClipList,
  TestInstallList,
  TestInstallResult,
  UninstallTestCourseResult,
  UntakenGameEdits,
} from './types/game'
import type { HostJob, HostJobAnswers, HostJobKind } from './types/host-job'
import type { GeoBox, OsmMapOptions, OsmMapResult } from './types/map-data'
import type {
  DownloadFileResult,
  LauncherSettings,
  OpenPathResult,
  SettingsPatch,
} from './types/settings'
import type {
  ApiAuth,
  InstallFolderState,
  SyncProgress,
  SyncResult,
  UpdateCheck,
} from './types/sync'
import type {
  CrownExtractResult,
  ExtractProgress,
  GroundCoverResult,
  ImportedTerrainFile,
  TerrainEnvProgress,
  TerrainEnvResult,
  TerrainEnvStatus,
  TerrainJobPayload,
  TerrainJobResult,
  TerrainProgress,
  TerrainScanProgress,
  ViewshedRequest,
  ViewshedResult,
  WaterEdgesResult,
} from './types/terrain'
import type {
  CourseVersions,
  CustomAssetExportResult,
  DownloadedSource,
  EditorLaunchResult,
  EngineDetection,
  ExportZipEntry,
  LinuxSupport,
  MigrateCourseResult,
  OldCourse,
  PickEngineResult,
  PublishProgress,
  PublishResult,
  RecookMethod,
  RecookOutcome,
  RecookProgressEvent,
  RecookScan,
  RemovedCourseFiles,
  Ue5ExportResult,
  Ue5JobRecord,
  Ue5ProgressEvent,
} from './types/ue5'

/** Carries a type through a table that exists at run time. */
interface Row<T> {
  readonly type?: T
}

const request = <T extends (...args: never[]) => unknown>(): Row<T> => ({})
const event = <T>(): Row<T> => ({})

export const requests = {
  getSettings: request<() => LauncherSettings>(),
  setSettings: request<(patch: SettingsPatch) => LauncherSettings>(),
  pickInstallDir: request<() => string | null>(),
  detectEngine: request<() => EngineDetection>(),
  checkLinuxSupport: request<() => LinuxSupport>(),
  pickEngineDir: request<() => PickEngineResult>(),
  openPath: request<(path: string) => OpenPathResult>(),
  setInstallLocation: request<(root: string) => LauncherSettings>(),
  getInstallState: request<() => InstallFolderState>(),
  checkForUpdate: request<(auth: ApiAuth) => UpdateCheck>(),
  syncProject: request<(auth: ApiAuth) => SyncResult>(),
  cancelSync: request<() => void>(),
  launchPlotwright: request<() => EditorLaunchResult>(),

  getAppInfo: request<() => AppInfo>(),
  getAppUpdateStatus: request<() => AppUpdateStatus>(),
  reportPageCrash: request<() => void>(),
  checkAppUpdate: request<() => AppUpdateStatus>(),
  quitAndInstallApp: request<() => void>(),

  listExports: request<(courseId?: string) => ExportZipEntry[]>(),
  pickExportZip: request<() => string | null>(),
  deleteExport: request<(zipPath: string) => OpenPathResult>(),
  revealExportFolder: request<(zipPath: string) => void>(),
  revealCoursePlugin: request<(plugin: string) => void>(),
  downloadFileToDisk: request<(url: string, defaultName: string) => DownloadFileResult>(),
  /** With a course, nothing but an export of it is published. */
  publishExport: request<(auth: ApiAuth, zipPath: string, courseId?: string) => PublishResult>(),

  /** With a course, nothing but an export of it is installed. */
  installExportToGame: request<(zipPath: string, courseId?: string) => TestInstallResult>(),
  listTestInstalls: request<() => TestInstallList>(),
  uninstallTestCourse: request<(courseId: string) => UninstallTestCourseResult>(),

  swingClipsList: request<() => SwingClipList>(),
  swingClipTrack: request<(clipPath: string) => ClipTextResult>(),
  swingClipDrawing: request<(clipPath: string) => ClipTextResult>(),

  listAssetInbox: request<() => AssetInbox>(),
  readAssetInboxFile: request<(name: string) => Uint8Array>(),
  removeAssetInboxFile: request<(name: string) => void>(),
  markAssetInboxFailed: request<(name: string, reason: string) => void>(),
  retryAssetInboxFile: request<(name: string) => void>(),
  getBlenderAddonStatus: request<() => BlenderAddonStatus>(),
  installBlenderAddon: request<() => AddonInstallOutcome[]>(),

  runTerrain: request<(auth: ApiAuth, payload: TerrainJobPayload) => TerrainJobResult>(),
  importTerrainSources:
    request<(courseId: string) => { canceled: boolean; files: ImportedTerrainFile[] }>(),
  deleteTerrainSource: request<(filePath: string) => void>(),
  cancelTerrain: request<() => void>(),
  getTerrainEnvStatus: request<() => TerrainEnvStatus>(),
  provisionTerrainEnv: request<() => TerrainEnvResult>(),

  launchCourse: request<(plugin: string) => EditorLaunchResult>(),
  coursePluginsPresent: request<(plugins: string[]) => Record<string, boolean>>(),
  listCourseVersions: request<(courseId: string) => CourseVersions>(),
  deleteCourseVersion: request<(courseId: string, plugin: string) => CourseVersions>(),
  duplicateCourseVersion: request<(courseId: string, plugin: string) => CourseVersions>(),
  revealCourseVersion: request<(courseId: string, plugin: string) => void>(),
  removeCourseLocalFiles: request<(courseId: string) => RemovedCourseFiles>(),
  exportCourseViaUe5: request<(plugin: string, courseId?: string) => Ue5ExportResult>(),
  pickPlotwrightProject: request<() => string | null>(),
  listOldCourses: request<(projectDir: string) => OldCourse[]>(),
  migrateExistingCourse:
    request<
      (
        auth: ApiAuth,
        courseId: string,
        projectDir: string,
        course: OldCourse,
      ) => MigrateCourseResult
    >(),
  cancelUe5: request<() => void>(),
  exportCustomAssetsViaUe5:
    request<(plugin: string, canvasSizeM: number, force?: boolean) => CustomAssetExportResult>(),
  readCustomAssetMesh: request<(plugin: string, meshFile: string) => Uint8Array>(),
  readCustomAssetProgress: request<(plugin: string) => string | null>(),
  writeCustomAssetProgress: request<(plugin: string, json: string) => void>(),
  getUe5JobStatus: request<(courseId: string) => Ue5JobRecord | null>(),

  getGameInstallState: request<() => InstallFolderState>(),
  checkGameUpdate: request<() => UpdateCheck>(),
  syncGame: request<() => SyncResult>(),
  cancelGameSync: request<() => void>(),
  launchGame: request<(options?: GameLaunchOptions) => GameLaunchResult>(),
  stageRuntimeCourse:
    request<(courseId: string, zipBytes: Uint8Array) => StageRuntimeCourseResult>(),
  writeRuntimeLiveLayout: request<(courseId: string, layoutJson: string) => LiveWriteResult>(),
  writeRuntimeLiveSurfaces:
    request<
      (courseId: string, shapes: Uint8Array, layoutSvg: string | Uint8Array) => LiveWriteResult
    >(),
  writeRuntimeLiveLook: request<(courseId: string, lookJson: string) => LiveWriteResult>(),
  requestRuntimeReload: request<(courseId: string) => LiveWriteResult>(),
  getGameEditSession: request<(courseId: string) => GameEditSession>(),
  getGameApplied: request<(courseId: string) => GameApplied | null>(),
  getGameEdits: request<(courseId: string) => UntakenGameEdits | null>(),
  takeGameEdits:
    request<
      (courseId: string, seq: number, dropped?: DroppedGameEdit[], aside?: string) => OpenPathResult
    >(),
  writeRuntimeLiveStudio:
    request<(courseId: string, payload: LiveStudioPayload) => OpenPathResult>(),
  setGameAccounts: request<(accounts: GameAccount[]) => void>(),

  restoreCourseSource:
    request<(auth: ApiAuth, courseId: string, versionId: string) => CourseVersions>(),
  recookScan: request<(auth: ApiAuth) => RecookScan>(),
  recookDownloadSource:
    request<
      (
        auth: ApiAuth,
        courseId: string,
        versionId: string,
        engineVersion: string | null,
      ) => DownloadedSource
    >(),
  recookOpenSource: request<(plugin: string, engineVersion: string | null) => EditorLaunchResult>(),
  recookRun:
    request<
      (
        auth: ApiAuth,
        courseIds: string[],
        methods?: Record<string, RecookMethod>,
        stage?: 'prepare' | 'publish',
      ) => { outcomes: RecookOutcome[] }
    >(),
  cancelRecook: request<() => void>(),
  recookDiscardPending: request<(courseId: string) => void>(),
  recookDeleteVersion: request<(auth: ApiAuth, courseId: string, versionId: string) => void>(),

  listHostJobs: request<() => HostJob[]>(),
  joinHostJob: request<(id: number) => HostJobAnswers[HostJobKind]>(),

  fetchBytes: request<(url: string) => Uint8Array>(),
  osmMap: request<(bbox: GeoBox, options?: OsmMapOptions) => OsmMapResult>(),
  runCrownExtract: request<(box: GeoBox) => CrownExtractResult>(),
  runGroundCoverExtract: request<(courseGeoJson: object) => GroundCoverResult>(),
  runWaterEdgesExtract: request<(courseGeoJson: object) => WaterEdgesResult>(),
  runViewshed: request<(viewshed: ViewshedRequest) => ViewshedResult>(),
  cancelViewshed: request<() => boolean>(),

  telemetryTrack: request<(usage: TelemetryPageEvent) => void>(),
  telemetrySetAuth: request<(token?: string | null) => void>(),
  takeOpenLink: request<() => CourseLink | null>(),
}

export const events = {
  appUpdateStatus: event<AppUpdateStatus>(),
  hostJobs: event<HostJob[]>(),
  syncProgress: event<SyncProgress>(),
  gameSyncProgress: event<SyncProgress>(),
  publishProgress: event<PublishProgress>(),
  assetInboxChanged: event<null>(),
  terrainProgress: event<TerrainProgress>(),
  terrainScanProgress: event<TerrainScanProgress>(),
  terrainEnvProgress: event<TerrainEnvProgress>(),
  ue5Progress: event<Ue5ProgressEvent>(),
  recookProgress: event<RecookProgressEvent>(),
  extractProgress: event<ExtractProgress>(),
  openLink: event<CourseLink>(),
}

type TypeOf<R> = R extends Row<infer T> ? T : never
type AnyCall = (...args: never[]) => unknown

export type RequestName = keyof typeof requests
export type EventName = keyof typeof events

export type RequestArgs<K extends RequestName> = Parameters<
  Extract<TypeOf<(typeof requests)[K]>, AnyCall>
>
export type RequestAnswer<K extends RequestName> = ReturnType<
  Extract<TypeOf<(typeof requests)[K]>, AnyCall>
>
export type EventPayload<K extends EventName> = TypeOf<(typeof events)[K]>

export type Unsubscribe = () => void

/** The object `qz` that the desktop app places in the page's global scope. */
export type Bridge = {
  readonly isDesktop: true
  readonly platform: PlatformName
} & {
  readonly [K in RequestName]: (...args: RequestArgs<K>) => Promise<RequestAnswer<K>>
} & {
  readonly [K in EventName as `on${Capitalize<K>}`]: (
    listener: (payload: EventPayload<K>) => void,
  ) => Unsubscribe
}

export const requestNames = Object.keys(requests) as RequestName[]
export const eventNames = Object.keys(events) as EventName[]
