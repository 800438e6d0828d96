/** The host's settings, one JSON object in `settings.json`. */
export interface LauncherSettings {
  installRoot: string
  /** The editor project folder. */
  installDir: string
  gameInstallDir: string
  gameFeedUrl: string
  enginePathOverride?: string | undefined
  exportOutputDir?: string | undefined
  terrainCondaBin?: string | undefined
  legacyInstallDir?: string | undefined
  legacyEnginePathOverride?: string | undefined
  lastKnownLat?: number | undefined
  lastKnownLon?: number | undefined
  /** ISO 8601 time of the last known position. */
  lastKnownAt?: string | undefined
}

/** A key given with the value `undefined` removes that setting. */
export type SettingsPatch = { [K in keyof LauncherSettings]?: LauncherSettings[K] | undefined }

export interface OpenPathResult {
  ok: boolean
  error?: string
}

export interface DownloadFileResult {
  ok: boolean
  filePath?: string
  canceled?: boolean
  error?: string
}
