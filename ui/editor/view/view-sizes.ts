/** Sizes in metres that look the same on the screen at every zoom. */

export interface ViewSizes {
  /** None until the map's size is known. */
  pixelsPerMetre: number | null
  pointRadius: number
  pointRim: number
  lineWidth: number
  selectedLineWidth: number
}

const inTwentieths = (value: number) => Math.round(value * 20) / 20

/** The shorter side of the map in pixels shows `extent` metres at zoom 1. */
export function viewSizes(shorterSidePx: number, extent: number, zoom: number): ViewSizes {
  const isMeasured = shorterSidePx > 0 && extent > 0
  const p = isMeasured ? inTwentieths((shorterSidePx / extent) * zoom) : 0
  if (p > 0) {
    return {
      pixelsPerMetre: p,
      pointRadius: 4 / p,
      pointRim: 1 / p,
      lineWidth: 2 / p,
      selectedLineWidth: 3 / p,
    }
  }
  const z = inTwentieths(Math.max(zoom, 1))
  return {
    pixelsPerMetre: null,
    pointRadius: 3 / z,
    pointRim: 1 / z,
    lineWidth: 2.75 / z,
    selectedLineWidth: 3.5 / z,
  }
}
