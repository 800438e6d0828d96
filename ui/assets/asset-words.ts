/*
 * Turns sizes, counts, dates, ball surfaces and the state of Blender installs into the words shown
 * on screen. The functions keep no state and only read their arguments, and the panels and the
 * tests call them directly.
 */
import type {
  AddonInstallOutcome,
  BlenderAddonStatus,
  BlenderInstall,
} from '../../bridge/types/assets'
import { collisionMaterialOf, collisionMaterials } from '../../course/sources/map/custom-assets'
import type { CustomAsset } from '../../server/types/assets'

/**
 * One decimal below 10 and none from there on: 3 becomes '3.0' and 12.4 becomes '12'.
 */
export const formatMetres = (metres: number) => metres.toFixed(metres >= 10 ? 0 : 1)

export const formatSize = ({ x, y, z }: { x: number; y: number; z: number }) =>
  `${[x, y, z].map(formatMetres).join(' × ')} m`

export const formatCount = (count: number) => count.toLocaleString('en-US')

/** What the ball plays a model as, each surface once. */
export function assetSurfaceLabels({ materials, surfaceType }: CustomAsset): string[] {
  // A missing or empty list of materials falls back to the model's own surface. Below, a surface
  // without a collision material counts as wood.
  const surfaces = materials?.length ? materials.map(one => one.surfaceType) : [surfaceType]
  const labels = surfaces.map(
    surface => collisionMaterials[collisionMaterialOf(surface) ?? 'wood'].label,
  )
  return [...new Set(labels)]
}

export const formatVersionDate = (at: string) =>
  new Date(at).toLocaleString('en-US', {
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  })

/**
 * No items give an empty string, one gives itself, and three give '4.2, 4.3 and 4.4'.
 */
export function joinList(items: string[]): string {
  const last = items.at(-1) ?? ''
  return items.length < 2 ? last : `${items.slice(0, -1).join(', ')} and ${last}`
}

export function blenderInstallLine(
  { version, supported, installedVersion }: BlenderInstall,
  addonVersion: BlenderAddonStatus['addonVersion'],
): string {
  // Asked first, so a Blender that is too old says so whatever is installed in it.
  if (!supported)
    return `Blender ${version}: too old for the add-on, which needs Blender 4.2 or newer`
  if (!installedVersion) return `Blender ${version}: not installed`
  // The versions are compared as text, for being different only. Without an add-on version to
  // compare with, the line just says what is installed.
  return addonVersion && installedVersion !== addonVersion
    ? `Blender ${version}: add-on ${installedVersion}, update to ${addonVersion} ready`
    : `Blender ${version}: add-on ${installedVersion} installed`
}

export function blenderOutcomeLine(done: AddonInstallOutcome): string {
  const { version, outcome, previousVersion, error = '' } = done
  // A failure without a reason leaves a space at the end, which trim() takes off.
  if (outcome === 'failed') return `Blender ${version}: failed. ${error}`.trim()
  if (outcome === 'updated') return `Blender ${version}: updated from ${previousVersion}`
  return `Blender ${version}: installed and turned on`
}
