import { encodePreparedSources } from '../course/sources/document/encode-sources'
import { stableIds } from '../course/sources/document/stable-ids'
import { rowSourceProvider } from '../course/sources/trace/row-source-provider'
import { traceCourse } from '../course/sources/trace/trace-course'
import { generateCourse } from '../dev/course-rows'
import type { Figure } from './figure'

const megabytes = (bytes: number) => `${Math.round(bytes / 1e6)} MB`

/** A whole course from its stored rows to the text its worker replies with, stage by stage. */
export async function run(): Promise<Figure[]> {
  const { courseId, input, rows } = JSON.parse(JSON.stringify(generateCourse()))
  const heapBefore = process.memoryUsage().heapUsed
  const times: string[] = []
  const start = performance.now()
  let last = start
  const lap = (stage: string) => {
    const now = performance.now()
    times.push(`  ${(now - last).toFixed(0).padStart(5)} ms  ${stage}`)
    last = now
  }

  const { log } = console
  // The trace reports every stage as it ends.
  console.log = text => lap(String(text).replace(/^\[trace .*?\] /, ''))
  const trace = await traceCourse(input, rowSourceProvider(rows)).finally(() => {
    console.log = log
  })
  lap('rest of the trace')
  const sources = encodePreparedSources(trace, stableIds(courseId))
  lap('encode')
  const text = JSON.stringify(sources)
  lap('text of the reply')
  const total = performance.now() - start
  const heap = process.memoryUsage().heapUsed - heapBefore

  JSON.parse(text)
  const parsing = performance.now() - start - total
  console.log(times.join('\n'))
  console.log(
    `${sources.units.length} units, ${sources.pointLists.length} point lists: ${total.toFixed(0)} ms, ${megabytes(heap)} of heap`,
  )
  console.log(`reading its ${megabytes(text.length)} of text alone: ${parsing.toFixed(0)} ms`)
  return [{ what: 'trace of a course', value: total, aim: 2000, unit: 'ms' }]
}
