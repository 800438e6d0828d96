export interface AssetInboxItem {
  name: string
  bytes: number
  modifiedMs: number
  ready: boolean
  failure: string | null
}

export interface AssetInbox {
  folder: string
  items: AssetInboxItem[]
}

export interface BlenderInstall {
  version: string
  exe: string
  supported: boolean
  addonDir: string
  installedVersion: string | null
}

export interface BlenderAddonStatus {
  /** The add-on version that ships with the program; null without one. */
  addonVersion: string | null
  installs: BlenderInstall[]
}

export interface AddonInstallOutcome {
  version: string
  previousVersion?: string
  outcome: 'installed' | 'updated' | 'failed'
  error?: string
}
