import type { SourceSlot } from '../course/catalogs/surfaces/source-slots'
import type { Point } from '../course/geometry/point'
import { buildLayout } from '../course/layout/layout-builds'
import {
  type LayoutBase,
  rebuildLayoutDoc,
  warmLayoutDocIndex,
} from '../course/layout/rebuild-layout-doc'
import { applySourceEdits } from '../course/sources/document/apply-source-edits'
import { pointListRefsOf } from '../course/sources/document/source-refs'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import { generateCourse } from '../dev/course-rows'
import type { Figure } from './figure'

const slots: SourceSlot[] = [
  'osmGolf.greens',
  'osmGolf.bunkers',
  'osmGolf.fairways',
  'osmCtx.houseRings',
  'osmCtx.roadLines',
  'osmCtx.waterRings',
  'groundBands',
]

/** From an edit in the draft to the layout that shows it: the time that the page stands still. */
export async function run(): Promise<Figure[]> {
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const doc = buildLayout(course, [], 'parkland').layout!
  const base: LayoutBase = { ...course, layouts: doc.layouts, ground: 'parkland', doc }

  const steps: number[] = []
  let start = performance.now()
  for (const _ of warmLayoutDocIndex(base)) {
    steps.push(performance.now() - start)
    start = performance.now()
  }
  console.log(`warming up: ${steps.length} steps, the longest ${Math.max(...steps).toFixed(0)} ms`)

  const figures: Figure[] = []
  for (const slot of slots) {
    const unit = sources.units.filter(one => one.slot === slot)[3]!
    const [pointsId] = pointListRefsOf(unit.value)
    const list = sources.pointLists.find(({ id }) => id === pointsId)!
    const times = Array.from({ length: 21 }, (_, metres) => {
      const points = list.points.map(([x, y], index): Point => [index === 1 ? x + metres : x, y])
      const began = performance.now()
      const edited = applySourceEdits(sources, [{ op: 'points', pointsId: list.id, points }])
      rebuildLayoutDoc(base, edited)
      return performance.now() - began
    })
    const [first] = times
    times.sort((a, b) => a - b)
    console.log(`${slot}: ${times[10]!.toFixed(0)} ms, the first ${first!.toFixed(0)}`)
    figures.push({ what: `edit to map, ${slot}`, value: times[10]!, aim: 100, unit: 'ms' })
  }
  return figures
}
