export const metresPerDegree = 111_320

/** Where holes and trees are measured. */
export const metresPerLatDegree = 110_574
/** Where changes are told or drawn. */
export const roughMetresPerLatDegree = 110_540

export function metresPerLonDegree(lat: number): number {
  return metresPerDegree * Math.cos((lat * Math.PI) / 180)
}

/** Held away from zero near the poles, so that a box there keeps some measure. */
export function heldMetresPerLonDegree(lat: number): number {
  return metresPerDegree * Math.max(0.1, Math.cos((lat * Math.PI) / 180))
}
