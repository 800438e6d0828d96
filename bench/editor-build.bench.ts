import { type BuildReply, LayoutBuilds } from '../course/layout/layout-builds'
import type { SourceEdit } from '../course/sources/document'
import type { Point } from '../course/sources/point'
import { collectPointListRefs } from '../course/sources/source-refs'
import { sourcesFromRows } from '../course/sources/sources-from-rows'
import { generateCourse } from '../dev/course-rows'

/** From the worker's message to its patch: the first build, and one node of a fairway moved. */
export async function run(): Promise<void> {
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const course = { sources, input, layouts: null, ground: null, yardFences: [] }
  const fairway = sources.units.find(({ slot }) => slot === 'osmGolf.fairways')!
  const [pointsId] = collectPointListRefs(fairway.value)
  const list = sources.pointLists.find(({ id }) => id === pointsId)!
  const moved = (metres: number): SourceEdit => {
    const points = list.points.map(([x, y], index): Point => [index === 3 ? x + metres : x, y])
    return { op: 'points', pointsId: list.id, points }
  }

  const builds = new LayoutBuilds()
  builds.receive({ type: 'course', courseKey: 1, course })
  let seq = 0
  const build = (ops: SourceEdit[]): [number, BuildReply] => {
    const start = performance.now()
    const reply = builds.receive({ type: 'build', courseKey: 1, seq: ++seq, ops })!
    return [performance.now() - start, reply]
  }
  const [first, whole] = build([])
  const edits = Array.from({ length: 99 }, (_, index) => build([moved(index + 1)]))
  const times = edits.map(([took]) => took).sort((a, b) => a - b)
  const { patch } = edits.at(-1)![1]
  console.log(`first build: ${first.toFixed(0)} ms to ${sizeOf(whole.patch)}`)
  console.log(
    `a node of a fairway moved: ${times[49]!.toFixed(0)} ms (${times[0]!.toFixed(0)} at best) to ${sizeOf(patch)}`,
  )
}

const sizeOf = (patch: BuildReply['patch']) =>
  `a patch of ${patch?.features.length} shapes, ${(JSON.stringify(patch).length / 1000).toFixed(1)} kB`
