import type { HostBuildConfig } from '../bridge/build-config'
import type { EventName, EventPayload } from '../bridge/operations'
import type { DesktopShell } from './shell/desktop-shell'
import type { AppIdentity } from './state/app-identity'
import type { HostJobs } from './state/host-jobs'
import type { SettingsStore } from './state/settings'

/** What every family of operations works with. */
export interface HostContext {
  identity: AppIdentity
  buildConfig: HostBuildConfig
  /** The per-user data folder of this build. */
  userDataFolder: string
  /** What ships beside the program. */
  resourcesFolder: string
  settings: SettingsStore
  jobs: HostJobs
  /** Fires when the program begins to end; for requests that no job slot holds. */
  ending: AbortSignal
  shell: DesktopShell
  sendToEveryWindow<K extends EventName>(event: K, payload: EventPayload<K>): void
}
