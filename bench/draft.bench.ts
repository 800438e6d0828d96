import type { DraftChange, SourceEdit } from '../course/draft/changes/draft-change'
import { pushMapBatch } from '../course/draft/changes/map-history'
import { withLook, withMap } from '../course/draft/content/draft-content'
import { mapEditsOf } from '../course/draft/content/draft-lines'
import { draftLists } from '../course/draft/content/draft-lists'
import { draftListEntry } from '../course/draft/list/draft-list-entry'
import { nothingKnown, withSaveAnswered } from '../course/draft/merge/reconcile-draft'
import { draftChangeWords } from '../course/draft/words/draft-change-words'
import { describeMapEdits } from '../course/draft/words/map-edit-words'
import type { PointList } from '../course/sources/document/prepared-sources'
import { sourcesFromRows } from '../course/sources/trace/sources-from-rows'
import { generateCourse } from '../dev/course-rows'
import { createDraftReader } from '../ui/draft/draft-reader'
import { emptyDraftState } from '../ui/draft/draft-state'
import { sendDraft } from '../ui/draft/sync/draft-saver'

/** What a player waits for after a gesture, and what it sends, on a course of usual size. */
export async function run(): Promise<void> {
  const { courseId, input, rows } = generateCourse()
  const { sources } = await sourcesFromRows(courseId, input, rows)
  const shapes = sources.pointLists.filter(({ points }) => points.length > 8)
  const drag = ({ id, points }: PointList, by: number): SourceEdit => ({
    op: 'points',
    pointsId: id,
    points: points.map(([x, y]) => [x + by, y]),
  })

  const read = createDraftReader()
  let state = { ...emptyDraftState, mapContext: { sources } }
  const gesture = (number: number) => {
    const edit = drag(shapes[number % shapes.length]!, 1 + number / 1000)
    const content = withMap(state.content, pushMapBatch(state.content.map, [edit]))
    const start = performance.now()
    state = { ...state, content }
    const { count } = read(state)
    return { count, ms: performance.now() - start }
  }
  const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!.toFixed(1)
  const first = gesture(0).ms.toFixed(1)
  const few = Array.from({ length: 9 }, (_, index) => gesture(index + 1).ms)
  for (let number = 10; number < 890; number++) gesture(number)
  const many = Array.from({ length: 9 }, (_, index) => gesture(890 + index).ms)
  console.log(`${sources.units.length} units, ${shapes.length} outlines`)
  console.log(
    `change count: first ${first} ms, then ${median(few)} ms; with 900: ${median(many)} ms`,
  )

  let sent = 0
  const answer = async (_id: string, body: object) => {
    sent = JSON.stringify(body).length
    return { updatedAt: 'now' }
  }
  const unasked = () => Promise.reject(new Error('not asked'))
  const client = { getEditorDraft: unasked, saveEditorDraft: answer, patchEditorDraft: answer }
  const lists = (): (readonly DraftChange[])[] => draftLists(state.content.map, read(state).lines)
  const saved = { baseRevision: '1', lists: lists() }
  await sendDraft(client, 'c', nothingKnown, saved)
  const whole = sent
  gesture(899)
  const known = withSaveAnswered(nothingKnown, { ...saved, updatedAt: 'now' }, 0)
  await sendDraft(client, 'c', known, { baseRevision: '1', lists: lists() })
  console.log(`saving sends ${whole} bytes at first, ${sent} after one more gesture`)

  // The list of the draft, opened with a thousand changes.
  const looks = Array.from({ length: 100 }, (_, index): [string, { value: string; from: null }] => [
    `field${index}`,
    { value: 'x', from: null },
  ])
  state = { ...state, content: withLook(state.content, looks) }
  const start = performance.now()
  const { lines, rowLabels } = read(state)
  const others = lines.filter(({ origin }) => origin.part !== 'map')
  const entries = others.map(({ change, origin }) => {
    const words = draftChangeWords(change, rowLabels, state.content.editedCells)
    return draftListEntry(change, words, rowLabels, origin.part)
  })
  const shapesTold = describeMapEdits(sources, mapEditsOf(state.content.map))
  const told = entries.length + shapesTold.length
  console.log(`wording ${told} changes: ${(performance.now() - start).toFixed(1)} ms`)
}
