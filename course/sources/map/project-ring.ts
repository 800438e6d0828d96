import type { Line, Projector } from '../../geometry/point'
import { copyRingProvenance, projectRingCurve } from '../document/shape-provenance'

/** The projected line; places too far away for the projection to give a number are left out. */
export function projectLine(line: Readonly<Line>, project: Projector): Line {
  const projected: Line = []
  for (const [lon, lat] of line) {
    const point = project(lon, lat)
    if (Number.isFinite(point[0]) && Number.isFinite(point[1])) projected.push(point)
  }
  return projected
}

/** The projected ring with the provenance and the saved curve of the given one. */
export function projectRing(ring: Line, project: Projector): Line {
  const projected = copyRingProvenance(projectLine(ring, project), ring)
  return projectRingCurve(projected, ring, project)
}
