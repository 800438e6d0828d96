import { useEffect, useState } from 'react'
import type { BuildCourse } from '../../../course/layout/layout-builds'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import type { NativeGround } from '../../../course/layout/project-sources'
import { LayoutBuildDriver, type LayoutResult } from '../layout-build-driver'

type Built = { course: BuildCourse; ground: NativeGround; shapes: LayoutDocument }

/** The last course that was built, so that it is there at once when it is opened again. */
let lastBuilt: Built | undefined

/** Has the stored course built beside the page. */
export function useStoredLayout(
  course: BuildCourse | undefined,
  ground: NativeGround,
): { shapes?: LayoutDocument; error?: string } {
  const [result, setResult] = useState<LayoutResult>()
  const [driver, setDriver] = useState<LayoutBuildDriver>()
  useEffect(() => {
    const started = new LayoutBuildDriver(setResult)
    setDriver(started)
    return () => started.end()
  }, [])

  const known =
    course && lastBuilt && lastBuilt.ground === ground && isSameCourse(lastBuilt.course, course)
      ? lastBuilt.shapes
      : undefined
  useEffect(() => {
    if (course && driver && !known) driver.build({ course, edits: [], ground })
  }, [driver, course, ground, known])

  const isOfNow = course && result?.request.course === course && result.request.ground === ground
  const shapes = known ?? ((isOfNow && result.shapes) || undefined)
  useEffect(() => {
    if (course && shapes) lastBuilt = { course, ground, shapes }
  }, [course, ground, shapes])
  return { shapes, error: (isOfNow && (result.code ?? result.error)) || undefined }
}

const isSameCourse = (a: BuildCourse, b: BuildCourse) =>
  a.sources === b.sources && a.layouts === b.layouts && a.input === b.input && a.ground === b.ground
