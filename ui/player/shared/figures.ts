/** How the player's pages write numbers. What is missing reads "--". */
import { type SwingMetric, swingMetricDefinitions } from './swing-measurements'

export type Figure = number | null | undefined

const missing = '--'

export const isFigure = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)

export const formatFixed = (value: Figure, decimals = 1, suffix = ''): string =>
  isFigure(value) ? `${withoutEmptySign(value.toFixed(decimals))}${suffix}` : missing

/** -0.04 would read "-0.0". */
const withoutEmptySign = (text: string) => text.replace(/^-(?=[0.]+$)/, '')

export const formatSigned = (value: Figure, decimals = 1, suffix = ''): string =>
  isFigure(value) && value >= 0
    ? `+${formatFixed(value, decimals, suffix)}`
    : formatFixed(value, decimals, suffix)

/** Whole, halves upward. */
export const formatRounded = (value: Figure, suffix = ''): string =>
  isFigure(value) ? `${Math.round(value)}${suffix}` : missing

export const formatRatio = (value: Figure): string => formatFixed(value, 1, ' : 1')
export const formatSeconds = (value: Figure): string => formatFixed(value, 2, ' s')

export const formatDegrees = (value: Figure): string =>
  isFigure(value) && Math.abs(value) >= 10 ? formatRounded(value, '°') : formatFixed(value, 1, '°')

export const formatDegreesPerSecond = (value: Figure): string =>
  isFigure(value) ? `${Math.round(value).toLocaleString('en-US')}°/s` : missing

export const formatBodyLength = (centimetres: Figure, inches: boolean): string =>
  inches && isFigure(centimetres)
    ? formatFixed(centimetres / 2.54, 1, ' in')
    : formatFixed(centimetres, 1, ' cm')

export const formatBodyMeasurement = (metric: SwingMetric, value: Figure, inches: boolean) =>
  swingMetricDefinitions[metric].unit === 'cm'
    ? formatBodyLength(value, inches)
    : formatDegrees(value)

/** 3.5 yards read 10' 6". */
export function formatFeetInches(yards: Figure): string {
  if (!isFigure(yards)) return '—'
  const inches = Math.round(yards * 36)
  return `${Math.floor(inches / 12).toLocaleString()}' ${inches % 12}"`
}

export const formatToPar = (toPar: number): string =>
  toPar === 0 ? 'E' : toPar > 0 ? `+${toPar}` : String(toPar)

/** So many must be played for a handicap index. */
export const holesToAnIndex = 54

/** A negative index is a plus handicap: -1.2 reads "+1.2". */
export function handicapText(index: Figure): string | null {
  if (!isFigure(index)) return null
  return index < 0 ? `+${Math.abs(index).toFixed(1)}` : index.toFixed(1)
}

export const formatHandicapIndex = (index: Figure): string => handicapText(index) ?? '—'

/** Players without a choice have always seen yards and feet. */
export const usesImperial = (units: string | null | undefined): boolean => units !== 'metric'

export const shownDate = (time: string): string => new Date(time).toLocaleDateString()

export const shownMoment = (time: string): string =>
  new Date(time).toLocaleString(undefined, {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  })

export const shownPoints = (points: number): string =>
  points.toLocaleString(undefined, { maximumFractionDigits: 2 })
