import { heldMetresPerLonDegree, metresPerDegree } from '../../geometry/degree-length'
import type { Frame } from '../../geometry/frame'
import type { Point } from '../../geometry/point'
import type { LonLatBox } from './source-provider'

/** The square of that side around the centre. */
export function lonLatBoxAround([lon, lat]: Readonly<Point>, sizeM: number): LonLatBox {
  const east = sizeM / 2 / heldMetresPerLonDegree(lat)
  const north = sizeM / 2 / metresPerDegree
  return { minLon: lon - east, minLat: lat - north, maxLon: lon + east, maxLat: lat + north }
}

/** Everything that a course is drawn from lies in this box. */
export function outerCanvasBox(input: Pick<Frame, 'center' | 'outerCanvasSize'>): LonLatBox {
  return lonLatBoxAround(input.center, input.outerCanvasSize)
}

/** As the server is asked for a box. */
export function boxText({ minLon, minLat, maxLon, maxLat }: LonLatBox): string {
  return [minLon, minLat, maxLon, maxLat].join(',')
}
