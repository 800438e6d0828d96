export interface AppInfo {
  version: string
  packaged: boolean
}

export type AppUpdateState =
  'idle' | 'checking' | 'available' | 'not-available' | 'downloading' | 'downloaded' | 'error'

export interface AppUpdateStatus {
  state: AppUpdateState
  /** The running application's version. */
  version: string
  supported: boolean
  latestVersion?: string
  percent?: number
  error?: string | undefined
}

export interface CourseLink {
  kind: 'course'
  directoryCourseId: string
}

export interface TelemetryPageEvent {
  name: string
  target?: string
  value?: number
}
