import { type CourseRegion, regionOfName } from '../trees/course-region'

export const housePresets = [
  'north',
  'south',
  'gulf',
  'desert',
  'mediterranean',
  'mountain',
] as const

export type HousePreset = (typeof housePresets)[number]

export const housePresetLabels: Readonly<Record<HousePreset, string>> = {
  north: 'Northern',
  south: 'Southern',
  gulf: 'Gulf coast',
  desert: 'Desert',
  mediterranean: 'Mediterranean',
  mountain: 'Mountain',
}

/** Regions that are not listed have northern houses, the European Mediterranean too. */
const presetsByRegion: Partial<Record<CourseRegion, HousePreset>> = {
  desert: 'desert',
  tropical: 'gulf',
  gulf: 'gulf',
  rockies: 'mountain',
  northwest: 'mountain',
  california: 'mediterranean',
  southeast: 'south',
  texas: 'south',
}

/** The regional house look of a course that sets none. */
export function housePresetFor(courseName: string | null | undefined): HousePreset {
  return presetsByRegion[regionOfName(courseName)] ?? 'north'
}
