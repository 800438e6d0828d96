export const metresPerDegree = 111_320

export function metresPerLonDegree(lat: number): number {
  return metresPerDegree * Math.cos((lat * Math.PI) / 180)
}

/** Held away from zero near the poles, so that a box there keeps some measure. */
export function heldMetresPerLonDegree(lat: number): number {
  return metresPerDegree * Math.max(0.1, Math.cos((lat * Math.PI) / 180))
}
