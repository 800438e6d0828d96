/** A mound that a player raised beside the fifth green, as blocks of the ground grid. */
import { makeCanvasUnprojector } from '../../../../course/geometry/canvas-projection'
import { metresPerDegree, metresPerLonDegree } from '../../../../course/geometry/degree-length'
import type { StoredGroundBlock } from '../../../../server/types/directory-course'
import type { Course } from './course'

const blockM = 4
const samples = 16
const reachM = 11
const heightCm = 85

export function reshapedGround({
  id,
  frame,
  holes,
}: Pick<Course, 'id' | 'frame' | 'holes'>): StoredGroundBlock[] {
  const [pin] = holes[4]!.layout.pins
  const [lon, lat] = makeCanvasUnprojector(frame, frame.canvasSize)(pin!.x + 24, pin!.y - 9)
  const rowStep = blockM / metresPerDegree
  const middleRow = Math.floor(lat / rowStep)
  const blocks: StoredGroundBlock[] = []
  for (let row = middleRow - 3; row <= middleRow + 3; row++) {
    const colStep = blockM / metresPerLonDegree((row + 0.5) * rowStep)
    const middleCol = Math.floor(lon / colStep)
    for (let col = middleCol - 3; col <= middleCol + 3; col++) {
      const deltasCm = Array.from({ length: samples ** 2 }, (_, index) => {
        const east = (col + ((index % samples) + 0.5) / samples) * colStep - lon
        const north = (row + (Math.floor(index / samples) + 0.5) / samples) * rowStep - lat
        const distance = Math.hypot(east * metresPerLonDegree(lat), north * metresPerDegree)
        const share = Math.max(0, 1 - (distance / reachM) ** 2)
        return Math.round(heightCm * share ** 2 * 10) / 10
      })
      if (deltasCm.some(Boolean)) blocks.push({ row, col, terrainId: terrainIdOf(id), deltasCm })
    }
  }
  return blocks
}

/** Names the survey that a course's ground was built from. */
export const terrainIdOf = (courseId: string) => `${courseId}-survey-1`
