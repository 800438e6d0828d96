import { useEffect, useState } from 'react'
import type { Frame } from '../../course/geometry/frame'
import type { HoleLayout, LayoutDocument } from '../../course/layout/layout-document'
import type { CourseRows } from '../../course/sources/trace/trace-input'
import type { TerrainCanvas } from '../../server/types/terrain-canvas'
import type { TraceRequest } from '../../workers/course-map'
import { buildConfig } from '../frame/build-config'
import { LayoutBuildDriver } from './layout-build-driver'
import { keepMapWorker, traceCapturedShapes } from './trace-captured-shapes'

type CourseReply = TraceRequest['doc'] & {
  shapes: CourseRows
  layouts: HoleLayout[]
  canvas: TerrainCanvas | null
}

export type LargeCourse = {
  courseId: string | null
  layout: LayoutDocument | null
  frame: Frame | null
  canvas: TerrainCanvas | null
  status: string
}

/** For development: the stand-in server's large course, its layout built as the studio does. */
export function useLargeCourse() {
  const [state, setState] = useState<LargeCourse>({
    courseId: null,
    layout: null,
    frame: null,
    canvas: null,
    status: 'Reading the course…',
  })
  useEffect(() => {
    let started = 0
    const left = new AbortController()
    const leaveWorker = keepMapWorker()
    const driver = new LayoutBuildDriver(({ shapes, error }) => {
      const took = Math.round(performance.now() - started)
      const status = error ?? `${shapes?.features.length} shapes, built in ${took} ms`
      setState(before => ({ ...before, layout: shapes, status }))
    })
    const build = async () => {
      const response = await fetch(`${buildConfig.apiBaseUrl}/dev/large-course`, {
        signal: left.signal,
      })
      if (!response.ok) throw new Error('This page needs the stand-in server.')
      const { shapes, layouts, canvas, ...doc }: CourseReply = await response.json()
      const text = JSON.stringify({ state: 'ready', sharedShapes: {}, ...shapes })
      const traced = await traceCapturedShapes({ doc, shapes: new Blob([text]) }, left.signal)
      if (traced.state !== 'ready') return
      const { sources } = traced.trace
      setState(before => ({ ...before, courseId: doc.courseId, frame: doc.input, canvas }))
      started = performance.now()
      const course = { sources, input: doc.input, layouts, ground: null, yardFences: [] }
      driver.build({ course, edits: [], ground: 'parkland' })
    }
    build().catch(
      error => left.signal.aborted || setState(before => ({ ...before, status: String(error) })),
    )
    return () => {
      left.abort()
      driver.end()
      leaveWorker()
    }
  }, [])
  return state
}
