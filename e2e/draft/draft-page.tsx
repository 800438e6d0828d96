/** The draft button by itself, over a course and a thousand changes of it, for measurements. */
import { QueryClientProvider } from '@tanstack/react-query'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { memoizeLatest } from '../../course/basics/memoize-latest'
import { pushMapBatch } from '../../course/draft/changes/map-history'
import { withLook, withMap } from '../../course/draft/content/draft-content'
import { shapeRowNamer } from '../../course/draft/list/shape-rows'
import type { FeatureSource, LayoutDocument } from '../../course/layout/layout-document'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import { courseDraftOperations, readCourseDraft } from '../../ui/draft/course-draft'
import { DraftButton } from '../../ui/draft/dialogs/draft-button'
import type { DraftState } from '../../ui/draft/draft-state'
import { createDraftStore } from '../../ui/draft/draft-store'
import { forgetfulJournal } from '../../ui/draft/sync/draft-journal'
import { DraftContext } from '../../ui/draft/use-draft'
import { queryClient } from '../../ui/frame/query-client'
import '../../ui/kit/base.css'

const never = () => new Promise<never>(() => {})
const client = { getEditorDraft: never, saveEditorDraft: never, patchEditorDraft: never }
const store = createDraftStore('new', client, forgetfulJournal)
const cannot = () => Promise.reject(new Error('not in a measurement'))
const submits = {
  submit: cannot,
  submitNow: cannot,
  discard: cannot,
  proposeNewCourse: cannot,
  rereadCourse: cannot,
}
const operations = courseDraftOperations(store, submits)
const read = memoizeLatest((_state: DraftState) => readCourseDraft(store, operations))
const source = { read: () => read(store.state()), subscribe: store.subscribe }

type Course = { sources: PreparedSources; layout: LayoutDocument }
let course: Course

/** As after an edit: nothing is known yet of the course's shapes. */
const draw = () => {
  const { sources, layout } = course
  const places = { drafted: layout, stored: layout, sources, storedSources: sources }
  const studio = { namer: shapeRowNamer(places), onSelect: () => {} }
  flushSync(() =>
    root.render(
      <QueryClientProvider client={queryClient}>
        <DraftContext value={source}>
          <DraftButton onLeave={() => {}} onMergedInto={() => {}} studio={studio} />
        </DraftContext>
      </QueryClientProvider>,
    ),
  )
}
const root = createRoot(document.body.appendChild(document.createElement('main')))

const afterPaint = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))

async function timed(selector: string) {
  const start = performance.now()
  document.querySelector<HTMLElement>(selector)!.click()
  await afterPaint()
  return performance.now() - start
}

const driver = {
  load(sources: PreparedSources, layout: LayoutDocument, shapeSources: [string, FeatureSource][]) {
    course = { sources, layout: { ...layout, sources: new Map(shapeSources) } }
    store.patch({ mapContext: { sources } })

    const shapes = sources.pointLists.filter(({ points }) => points.length > 8)
    store.edit(content => {
      const looks = Array.from({ length: 100 }, (_, index) => {
        return [`field${index}`, { value: 'x', from: null }] as const
      })
      let { map } = content
      for (const { id, points } of shapes.slice(0, 900)) {
        const moved = points.map(([x, y]): [number, number] => [x + 1, y])
        map = pushMapBatch(map, [{ op: 'points', pointsId: id, points: moved }])
      }
      return withMap(withLook(content, looks), map)
    })
    draw()
  },
  changes: () => source.read().count,
  async open() {
    draw()
    const button = document.querySelector<HTMLElement>('[data-tour=studio-draft]')!
    button.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }))
    await afterPaint()
    return timed('[data-tour=studio-draft]')
  },
  rows: () => document.querySelectorAll('[role=dialog] [data-take-back=item]').length,
  takeBack: () => timed('[data-take-back=item]'),
  close: () => timed('[aria-label=Close]'),
}

declare global {
  interface Window {
    draft: typeof driver
  }
}
window.draft = driver
