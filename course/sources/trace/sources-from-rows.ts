import type { Frame } from '../../geometry/frame'
import type { PreparedSources } from '../document/prepared-sources'
import { prepareCourseSources } from '../document/stable-ids'
import { rowSourceProvider } from './row-source-provider'
import { sharedShapesByPointList } from './shared-shapes'
import { type TraceMemory, traceCourse } from './trace-course'
import type { CourseRows, TraceInput } from './trace-input'

export type CourseSources = { sources: PreparedSources; frame: Frame }

export type TracedShapes = {
  state: 'ready'
  trace: CourseSources
  scenery: object | null
  /** By point list, what other courses draw too. */
  sharedShapes: object
}

/** What the server has captured, with what its rows are traced to in their place once it has any. */
export async function traceShapes(
  { courseId, input }: { courseId: string; input: TraceInput },
  shapes: string,
  memory?: TraceMemory,
): Promise<TracedShapes | { state: string }> {
  const captured = JSON.parse(shapes)
  if (captured.state !== 'ready') return captured
  const trace = await sourcesFromRows(courseId, input, captured, memory)
  const shared = new Map(Object.entries(captured.sharedShapes))
  return {
    state: 'ready',
    trace,
    scenery: captured.scenery,
    sharedShapes: Object.fromEntries(sharedShapesByPointList(trace.sources, shared)),
  }
}

export async function sourcesFromRows(
  courseId: string,
  input: TraceInput,
  rows: CourseRows,
  memory?: TraceMemory,
): Promise<CourseSources> {
  const traced = { ...input, holes: [], rawHeightmapUrl: null }
  const trace = await traceCourse(traced, rowSourceProvider(rows), memory)
  return prepareCourseSources(courseId, input, trace)
}
