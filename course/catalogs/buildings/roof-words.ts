/*
 * Gives the labels and readable values for roof tags. roofTagValueText picks the wording by key
 * and falls back to the raw text where a value is no plain number; directions also get a compass
 * word from compassWord.
 */
import { fullCircle, type RoofShape, type RoofTagKey } from './roof-tags'

export const roofShapeLabels: Readonly<Record<RoofShape, string>> = {
  flat: 'Flat',
  gabled: 'Gabled',
  hipped: 'Hipped',
  skillion: 'Skillion',
  pyramidal: 'Pyramidal',
}

export const roofTagLabels: Readonly<Record<RoofTagKey, string>> = {
  height: 'Height',
  'roof:shape': 'Roof',
  'roof:angle': 'Roof pitch',
  'roof:direction': 'Roof faces',
  'roof:height': 'Roof height',
}

/**
 * Clockwise in steps of 45 degrees, as compassWord uses the step number as index.
 */
const compassWords = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] as const

/** One of eight, for degrees clockwise from north. */
export const compassWord = (bearing: number) =>
  compassWords[Math.round(fullCircle(bearing) / 45) % 8]!

/**
 * Own keys alone count, so 'constructor' is no shape.
 */
const isRoofShape = (value: string): value is RoofShape => Object.hasOwn(roofShapeLabels, value)

/** A roof tag's value as the list of changes shows it. */
export function roofTagValueText(key: RoofTagKey, value: string | null | undefined): string {
  if (!value) return '(none)'
  if (key === 'roof:shape') {
    return isRoofShape(value) ? roofShapeLabels[value] : value.replaceAll('_', ' ')
  }
  // Number turns blank text into 0, which would show as a height of 0 m.
  const number = value.trim() ? Number(value) : Number.NaN
  if (!Number.isFinite(number)) return value
  // 338 / 45 rounds to 8, which wraps to index 0: N.
  if (key === 'roof:direction') return `${Math.round(number)}° (${compassWord(number)})`
  return `${Math.round(number * 10) / 10}${key === 'roof:angle' ? '°' : ' m'}`
}
