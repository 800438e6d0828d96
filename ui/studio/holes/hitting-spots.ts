/** The tees of a practice facility, each with a name and perhaps a pin to play to. */
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import { metresPerDegree, metresPerLonDegree } from '../../../course/geometry/degree-length'
import { yardsPerMetre } from '../../../course/layout/holes/course-card'
import type { LayoutHole } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'

export function nextHittingSpotLabel(spots: readonly Pick<HoleElement, 'label'>[]): string {
  const labels = spots.map(({ label }) => label ?? '')
  if (!labels.includes('Practice')) return 'Practice'
  const numbers = labels.map(label => Number(/^Practice Tee (\d+)$/.exec(label)?.[1] ?? 1))
  return `Practice Tee ${Math.max(1, ...numbers) + 1}`
}

export function lonLatYards(a: LatLon, b: LatLon): number {
  const east = (b.lon - a.lon) * metresPerLonDegree((a.lat + b.lat) / 2)
  const north = (b.lat - a.lat) * metresPerDegree
  return Math.round(Math.hypot(east, north) * yardsPerMetre)
}

/** Yardages are measured to the first pin: for a hitting spot, to the one it plays to. */
export function withTargetFirst(hole: LayoutHole, selectedKey: string | null): LayoutHole {
  const { elements } = hole
  const spot = elements.find(({ key, kind }) => key === selectedKey && kind === 'teeBox')
  const target = elements.find(({ key, kind }) => kind === 'pin' && key === spot?.target)
  if (!target) return hole
  return { ...hole, elements: [target, ...elements.filter(element => element !== target)] }
}
