/**
 * The studio's pages of one player, without React: the draft as the program keeps it, laid over the course that
 * was read. What hooks do there is done by the functions that they call.
 */
import { QueryClient } from '@tanstack/react-query'
import { memoizeLatest } from '../course/basics/memoize-latest'
import type { SurveyOffset } from '../course/draft/changes/draft-change'
import { batchesInForce } from '../course/draft/changes/map-history'
import type { DraftContent } from '../course/draft/content/draft-content'
import type { LayoutBase } from '../course/layout/rebuild-layout-doc'
import { alignedFrame } from '../course/sources/trace/canvas-datum'
import { courseDraftOperations, readCourseDraft } from '../ui/draft/course-draft'
import { type DraftState, submittedSince } from '../ui/draft/draft-state'
import { createDraftStore } from '../ui/draft/draft-store'
import { createDraftSubmitter } from '../ui/draft/submit-draft'
import { forgetfulJournal } from '../ui/draft/sync/draft-journal'
import {
  alignedBase,
  createDraftedCourseBuilder,
  groundOf,
  layerChangesIn,
  withSubmitted,
} from '../ui/studio/map/drafted-course'
import { mapEdits } from '../ui/studio/map/map-edits'
import { type ReadCourse, readCourse } from './read-course'
import type { Line } from './server'

type Offset = SurveyOffset['offset']

export type Studio = Awaited<ReturnType<typeof openStudio>>

export function openDraft(line: Line, courseId: string, readAgain = async () => {}) {
  const reads = { readAgain, readUpTo: async () => false }
  const store = createDraftStore(courseId, line, forgetfulJournal, reads)
  const submits = createDraftSubmitter(store, line, new QueryClient())
  return { store, operations: courseDraftOperations(store, submits) }
}

export async function openStudio(line: Line, courseId: string) {
  let course = await readCourse(line, courseId)
  /** What the map was built from. Read anew, a course is built beside the page. */
  let built = course

  // Reading the course again

  /** Submits that wait for the page to read the course again. Until it has, it shows the course without them. */
  let awaited: (() => void)[] = []
  let isSlow = false
  async function readAgain() {
    const isRead = new Promise<void>(resolve => awaited.push(resolve))
    if (!isSlow) await readNow()
    if (!isSlow) build()
    return isRead
  }
  async function readNow() {
    const waiting = awaited
    awaited = []
    show(await store.readCourse(() => readCourse(line, courseId)))
    for (const resolve of waiting) resolve()
  }

  const { store, operations } = openDraft(line, courseId, readAgain)
  const readDraft = memoizeLatest((_: DraftState) => readCourseDraft(store, operations))
  const draft = () => readDraft(store.state())

  function show(read: ReadCourse) {
    course = read
    store.setCard(read.card, read.at)
  }
  /** From now on, the map shows what was read last. */
  function build() {
    built = course
    const { sources, trace, layouts, look } = built.doc
    const mapContext = { sources, trace, layouts, lookShown: look.shown, readAt: built.at }
    store.patch({ mapContext })
  }

  // The map

  const read = createDraftedCourseBuilder()
  const since = memoizeLatest(submittedSince)
  /** What was submitted stays in sight until the course is read with it. */
  const withUnread = (content = store.state().content) => [
    ...submittedSince(store.state().unreadSubmits, course.at),
    content,
  ]
  const lookWith = (content?: DraftContent): Record<string, string> => ({
    ...course.doc.look.shown,
    ...Object.fromEntries(
      withUnread(content).flatMap(({ look }) =>
        [...look].map(([field, { value }]) => [field, value] as const),
      ),
    ),
  })
  const offsetOf = (content?: DraftContent) =>
    withUnread(content).findLast(({ align }) => align.survey)?.align.survey?.offset
  const frameWith = memoizeLatest(alignedFrame)
  const aligned = memoizeLatest(({ build, shapes, doc }: ReadCourse, offset?: Offset) =>
    alignedBase(build, shapes, groundOf(doc.look.shown), offset),
  )
  const baseWith = memoizeLatest(withSubmitted)
  let storedBase: LayoutBase | undefined
  function baseOf(content?: DraftContent): LayoutBase {
    if (built === course || !storedBase) storedBase = aligned(built, offsetOf(content))
    const submitted = since(store.state().unreadSubmits, built.at)
    return baseWith(read, storedBase, submitted, groundOf(lookWith(content)))
  }

  show(course)
  build()
  store.open()
  await store.until(() => store.state().isLoaded)

  return {
    courseId,
    store,
    draft,
    course: () => course,
    base: () => baseOf(),
    look: lookWith,
    /** The draft, after what was submitted since the page has read the course. */
    drafted: withUnread,
    /** The course with the draft laid over it, as the map shows it. */
    map(content = store.state().content) {
      const { map } = content
      const ground = groundOf(lookWith(content))
      return read(baseOf(content), batchesInForce(map), layerChangesIn(map), ground)
    },
    mapEdits: () => mapEdits({ read: draft, subscribe: store.subscribe }, course.doc.look),

    /** The canvas that the map was built on. */
    canvas: () => built.doc.frame,
    /** Where the plants are: they are read with the course. */
    frame: (content?: DraftContent) => frameWith(course.doc.frame, offsetOf(content)),

    /** All that the page knows of the course beside the draft. */
    readLast: () => [course, built, store.state().unreadSubmits] as const,

    /** A submit is in, and the page has not read the course with it. */
    isAwaited: () => awaited.length > 0,
    isUpToDate: () => awaited.length === 0 && built === course,
    read: readNow,
    /** Nothing is read until the play says so: submits don't wait for it for ever. */
    readLater: (isLater: boolean) => void (isSlow = isLater),
    build,
    close: () => store.close(),
  }
}
