import type { Bridge } from '../../bridge/operations'

/** The host's bridge, or null in the web app. */
export function getBridge(): Bridge | null {
  const bridge = (globalThis as { qz?: Bridge }).qz
  return bridge?.isDesktop ? bridge : null
}

export function isWindowsDesktop(): boolean {
  return getBridge()?.platform === 'win32'
}

export function canBuildTerrainLocally(): boolean {
  return getBridge() !== null
}
