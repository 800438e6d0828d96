import { Session } from 'node:inspector/promises'
import type { Point } from '../course/geometry/point'
import { type BuildReply, LayoutBuilds } from '../course/layout/layout-builds'
import type { SourceEdit } from '../course/sources/document/prepared-sources'
import { collectPointListRefs } from '../course/sources/document/source-refs'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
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
  const edits = Array.from({ length: 29 }, (_, index) => build([moved(index + 1)]))
  const times = edits.map(([took]) => took).sort((a, b) => a - b)
  const { patch } = edits.at(-1)![1]
  console.log(`first build: ${first.toFixed(0)} ms to ${sizeOf(whole.patch)}`)
  console.log(
    `a node of a fairway moved: ${times[14]!.toFixed(0)} ms (${times[0]!.toFixed(0)} at best) to ${sizeOf(patch)}`,
  )
  console.log(`  its stages: ${await heaviestStages(() => build([moved(50)]))}`)
  builds.receive({ type: 'course', courseKey: 1, course: { ...course } })
  console.log(`  those of the first: ${await heaviestStages(() => build([]))}`)
}

const stages =
  /^(applySourceEdits|decodePreparedSources|courseSharedEdges|typedHouses|add\w+Layers?|withStableIds|diff)$/

/** What a build spends most of its time in; measuring slows it down. */
async function heaviestStages(build: () => void): Promise<string> {
  const session = new Session()
  session.connect()
  await session.post('Profiler.enable')
  await session.post('Profiler.start')
  build()
  const { profile } = await session.post('Profiler.stop')
  session.disconnect()
  const nodes = new Map(profile.nodes.map(node => [node.id, node]))
  const stageOf = new Map<number, string>()
  const mark = (id: number, stage: string | undefined) => {
    const { callFrame, children = [] } = nodes.get(id)!
    const own = stage ?? stages.exec(callFrame.functionName)?.[0]
    if (own) stageOf.set(id, own)
    for (const child of children) mark(child, own)
  }
  mark(profile.nodes[0]!.id, undefined)
  const times = new Map<string, number>()
  for (const [index, sample] of (profile.samples ?? []).entries()) {
    const stage = stageOf.get(sample)
    const took = profile.timeDeltas?.[index] ?? 0
    if (stage) times.set(stage, (times.get(stage) ?? 0) + took / 1000)
  }
  const heaviest = [...times].sort(([, a], [, b]) => b - a).slice(0, 5)
  return heaviest.map(([stage, ms]) => `${stage} ${ms.toFixed(0)} ms`).join(', ')
}

const sizeOf = (patch: BuildReply['patch']) =>
  `a patch of ${patch?.features.length} shapes, ${(JSON.stringify(patch).length / 1000).toFixed(1)} kB`
