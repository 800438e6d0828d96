/** What pages and host tell each other about installing the game and the editor project. */

/** The signed-in session that a page hands to a host job calling the server. */
export type ApiAuth = {
  apiBaseUrl: string
  accessToken: string
}

export type SyncPhase = 'checking' | 'downloading' | 'applying' | 'done' | 'cancelled' | 'error'

export type SyncProgress = {
  phase: SyncPhase
  filesDone: number
  filesTotal: number
  /** Bytes of finished downloads and of those still running. */
  bytesDone: number
  bytesTotal: number
  message?: string
  currentFile?: string
}

export type SyncResult = {
  ok: boolean
  /** The installed version; empty unless the run completed. */
  version: string
  filesWritten: number
  filesDeleted: number
  bytesDownloaded: number
  cancelled: boolean
  error?: string
  /** Of a failure that the page has its own words for. */
  code?: string
}

export type UpdateCheck = {
  installedVersion: string | null
  latestVersion: string
  hasUpdate: boolean
  changedFiles: number
  removedFiles: number
  downloadBytes: number
}

export type InstallState = {
  installed: boolean
  installedVersion: string | null
  fileCount: number
}

/** The state of an install folder together with the folder itself, as pages ask for it. */
export type InstallFolderState = InstallState & { installDir: string }
