/** The heights and sizes that trees and rocks can be given. */
import {
  rockSizeLimits,
  treeHeightRange,
} from '../../../../course/draft/plants/placed-object-limits'

const smallTreeM = 3

const roundTo = (value: number, step: number) =>
  Number((Math.round(value / step) * step).toFixed(2))
const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

/** Small trees are measured more finely. */
export const treeHeightStep = (height: number, direction: -1 | 1): number =>
  height < smallTreeM || (direction < 0 && height <= smallTreeM) ? 0.1 : 0.5

export const snapTreeHeight = (height: number): number =>
  roundTo(height, height < smallTreeM ? 0.1 : 0.5)

export const placedTreeHeight = (height: number): number =>
  snapTreeHeight(clamp(height, treeHeightRange.min, treeHeightRange.max))

export const rockHeight = (height: number): number =>
  clamp(roundTo(height, 0.01), 0.05, rockSizeLimits.maxHeightM)

export const crownDiameter = (diameter: number): number => clamp(roundTo(diameter, 0.1), 0.1, 80)

export const treeTitle = (heightM: number): string =>
  heightM > 0 ? `Tree, ${heightM.toFixed(heightM < smallTreeM ? 1 : 0)} m tall` : 'Tree'

export const rockTitle = (diameterM: number): string => `Rock, ${diameterM.toFixed(1)} m across`

export const plantCount = (count: number, noun: 'tree' | 'rock') =>
  `${count.toLocaleString()} ${noun}${count === 1 ? '' : 's'}`

export const severalTitle = (trees: number, rocks: number): string =>
  [trees > 0 && plantCount(trees, 'tree'), rocks > 0 && plantCount(rocks, 'rock')]
    .filter(Boolean)
    .join(' and ')

const treeSourceLabels: Readonly<Record<string, string>> = {
  osm: 'OpenStreetMap',
  canopy: 'The canopy map',
  lidar: 'The LiDAR survey',
  player: 'Placed in Greenloft',
  generated: 'Generated from the ground map or a wood',
}

export const treeSourceLabel = (source: string): string =>
  Object.hasOwn(treeSourceLabels, source) ? treeSourceLabels[source]! : source

export const rockSourceLabel = (source: string): string =>
  source === 'generated' ? 'Worked out from the course' : treeSourceLabel(source)
