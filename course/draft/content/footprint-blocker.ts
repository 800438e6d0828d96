/**
 * Why a moved footprint can't be submitted yet: without terrain there, the course could no longer be played.
 */
import type { CanvasChange } from '../changes/draft-change'

export const unbuiltFootprint = {
  launcher:
    'The moved footprint has to have its terrain built before it can be submitted: press Process Terrain on the Terrain step.',
  web: 'The moved footprint has to have its terrain built before it can be submitted, and terrain is built by the launcher. Put the footprint back to submit the rest.',
}

type Footprint = Omit<CanvasChange, 'op' | 'from' | 'nine'>

const sameDegrees = (a: number, b: number) => Math.abs(a - b) < 1e-7

/** Whether the same terrain serves both. */
const hasSameGround = (a: Footprint, b: Footprint) =>
  sameDegrees(a.centerLat, b.centerLat) &&
  sameDegrees(a.centerLon, b.centerLon) &&
  a.innerMeters === b.innerMeters &&
  a.outerMeters === b.outerMeters

function hasSameSides(a: Footprint, b: Footprint): boolean {
  const sidesOf = ({ widthMeters, lengthMeters, innerMeters }: Footprint) =>
    [widthMeters ?? innerMeters, lengthMeters ?? innerMeters].join()
  return sidesOf(a) === sidesOf(b)
}

/** The footprint that the course had; null when it had none. */
function footprintBefore({ from }: CanvasChange): Footprint | null {
  const { centerLat = null, centerLon = null, innerMeters = null, outerMeters } = from ?? {}
  if (centerLat === null || centerLon === null || innerMeters === null) return null
  return { ...from, centerLat, centerLon, innerMeters, outerMeters: outerMeters ?? innerMeters }
}

export function isFootprintMoved(change: CanvasChange): boolean {
  const before = footprintBefore(change)
  return before !== null && !(hasSameGround(change, before) && hasSameSides(change, before))
}

/** `built` is the footprint that is known to have terrain. */
export const isFootprintUnbuilt = (change: CanvasChange, built: CanvasChange | null): boolean =>
  isFootprintMoved(change) && !(built && hasSameGround(change, built))
