import type { Projector } from '../../geometry/point'
import type { CanvasHeightmap } from '../../sources/terrain/canvas-heightmap'
import type { HoleLayout } from '../layout-document'
import { placeAimPoint } from './aim-point'
import { type CourseCard, type CourseScorecard, normalizeCard, scorecardOf } from './course-card'
import { placePins } from './pins'
import { placeTeeBoxes } from './tee-boxes'
import { holeGeometry, type VectorCourse, vectorHoleNumber, vectorHoles } from './vector-course'

/** Furnishes every hole that is on both the vector course and the card. */
export function buildHoleLayouts(
  course: VectorCourse,
  project: Projector,
  card: CourseCard,
  options: { heightmap?: Pick<CanvasHeightmap, 'slopeDegrees'> } = {},
): CourseScorecard & { holeLayouts: HoleLayout[]; warnings: string[] } {
  const { tees, holes } = normalizeCard(card)
  const warnings: string[] = []
  const holeLayouts: HoleLayout[] = []
  for (const [index, vectorHole] of vectorHoles(course).entries()) {
    const holeNumber = vectorHoleNumber(vectorHole, index)
    const hole = holes.find(({ number }) => number === holeNumber)
    if (!hole) {
      warnings.push(`hole ${holeNumber}: no scorecard entry — skipped`)
      continue
    }
    const geometry = holeGeometry(vectorHole, project)
    const par = hole.par ?? 4
    const teeBoxes = placeTeeBoxes(holeNumber, geometry, tees, hole.yardages, warnings)
    const pins = placePins(holeNumber, geometry, warnings, options.heightmap)
    const aimPoint = placeAimPoint(holeNumber, par, geometry, warnings) ?? null
    holeLayouts.push({
      holeNumber,
      par,
      ...(hole.parWomen != null && { parWomen: hole.parWomen }),
      handicapIndex: hole.handicapIndexMen ?? holeNumber,
      ...(hole.handicapIndexWomen != null && { handicapIndexWomen: hole.handicapIndexWomen }),
      teeBoxes,
      aimPoint,
      pins,
    })
  }
  return { ...scorecardOf(card), holeLayouts, warnings }
}
