/** The sides of the two squares of ground round a footprint, in metres. */
import type { FootprintViewState } from '../../../server/types/directory-course'

export type MeasuredView = NonNullable<FootprintViewState['view']>
/** No horizon when null. */
export type SurroundingSizes = { outerMeters: number; horizonMeters: number | null }

export const surroundingsLimits = { most: 16_000, step: 100 }
export const horizonLimits = { most: 60_000, step: 1000 }

export function snapToStep(value: number, step: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, Math.round(value / step) * step))
}

/** The horizon never ends before the surroundings do. */
export const leastHorizon = (outerMeters: number) => Math.ceil(outerMeters / 1000) * 1000

export const raisedHorizon = (horizonMeters: number | null, outerMeters: number) =>
  horizonMeters === null ? null : Math.max(horizonMeters, leastHorizon(outerMeters))

export function autoSurroundingSizes(view: MeasuredView, footprintSide: number) {
  const { most, step } = surroundingsLimits
  const outerMeters = snapToStep(view.extentMeters, step, footprintSide, most)
  const horizonMeters = snapToStep(
    view.horizonSideMeters,
    horizonLimits.step,
    leastHorizon(outerMeters),
    horizonLimits.most,
  )
  return { outerMeters, horizonMeters }
}

export const formatKilometres = (metres: number) =>
  (metres / 1000).toFixed(metres % 1000 === 0 ? 0 : 1)
