import type { Line } from '../sources/point'

/** How far along the line each of its nodes lies. */
export function lineDistances(line: Line): number[] {
  let distance = 0
  return line.map((point, index) => {
    const previous = line[index - 1] ?? point
    distance += Math.hypot(point[0] - previous[0], point[1] - previous[1])
    return distance
  })
}
