// @vitest-environment happy-dom
import { type ReactNode, useState } from 'react'
import { Route, Routes } from 'react-router'
import { expect, test, vi } from 'vitest'
import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import type { CourseDraft } from '../../draft/course-draft'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { SimilarCourseError } from '../../draft/submit-draft'
import { DraftContext } from '../../draft/use-draft'
import { openAt, testAccount } from '../../frame/test-app'
import { parentCourseCell } from '../card/course-section'
import NewCoursePage from './new-course-page'

const cell = (field: string, value: string) => {
  const of = { ...parentCourseCell, field }
  return [cardDraftKey(of), { ...of, value }] as const
}

// Its map would first want the range's place.
vi.mock('../../terrain/footprint/footprint-placing-page', () => ({
  FootprintPlacingPage: () => null,
}))

/** A driving range of a course, of which only the name is asked. */
function NamedRange({
  propose,
  children,
}: { propose: CourseDraft['proposeNewCourse'] } & { children: ReactNode }) {
  const [draft] = useState(() => {
    localStorage.setItem(
      'guided-editor:new-facility',
      JSON.stringify({ find: 'done', club: 'done' }),
    )
    return {
      ...newCourseDraft().source.read(),
      editedCells: new Map([cell('name', 'Range'), cell('parentCourseId', 'links')]),
      proposeNewCourse: propose,
    } as unknown as CourseDraft
  })
  const [source] = useState({ read: () => draft, subscribe: () => () => {} })
  return <DraftContext value={source}>{children}</DraftContext>
}

test('a facility that was added though the answer got lost is shown before it is added again', async () => {
  const added: string[] = []
  const page = await openAt(
    '/new/terrain?kind=practice',
    <NamedRange
      propose={async options => {
        const similar = ['Old range', ...added].map((name, id) => ({ id: String(id), name, km: 0 }))
        if (!options?.force) throw new SimilarCourseError(similar as never)
        added.push('Range as typed')
        throw new TypeError('Failed to fetch')
      }}
    >
      <Routes>
        <Route path="/:directoryId/:step" element={<NewCoursePage />} />
      </Routes>
    </NamedRange>,
    { accounts: [testAccount('a')] },
  )
  await page.shows('Add this practice facility')
  await page.click(page.button('Add this practice facility'))
  await page.shows('Old range')
  await page.click(page.button('None of these: add it'))
  await page.shows("Not added: The server can't be reached.")
  await page.click(page.button('Add this practice facility'))
  await page.shows('Range as typed')
  expect(added).toHaveLength(1)
  await page.close()
})

test('Exit leads out of the flow after a reload, too', async () => {
  // The browser still knows the pages before it.
  history.replaceState({ idx: 3 }, '')
  const page = await openAt(
    '/new/terrain?kind=practice',
    <NamedRange propose={async () => ({ courseId: null })}>
      <Routes>
        <Route path="/:directoryId/:step" element={<NewCoursePage />} />
        <Route path="/app/play" element="The directory" />
      </Routes>
    </NamedRange>,
    { accounts: [testAccount('a')] },
  )
  await page.click(page.button('Exit'))
  await page.shows('The directory')
  await page.close()
})
