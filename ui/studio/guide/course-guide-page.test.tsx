// @vitest-environment happy-dom
import { act } from 'react'
import { Route, Routes } from 'react-router'
import { expect, test, vi } from 'vitest'
import { openAt, testAccount } from '../../frame/test-app'
import { newCourseCard } from '../record/record-cells'
import CourseGuidePage from './course-guide-page'

test("a card stays in use when the course's map begins to be made ready", async () => {
  let editor: object = { state: 'waiting', reason: 'terrain_not_built' }
  const hole = { id: 'h1', number: 1, par: 4, handicap: 1, parWomen: null, handicapWomen: null }
  const card = { ...newCourseCard, courseId: 'links', title: 'Links', holes: [hole] }
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.includes('/editor?')) return Response.json(editor)
    if (address.endsWith('/editable-card')) return Response.json(card)
    return Response.json({ items: [], courses: [] })
  })
  const toldOfBuilds: (() => void)[] = []
  class Stream {
    addEventListener = (_name: string, tell: () => void) => toldOfBuilds.push(tell)
    close() {}
  }
  vi.stubGlobal('EventSource', Stream)
  const page = await openAt(
    '/links/scorecard',
    <Routes>
      <Route path="/:directoryId/:step" element={<CourseGuidePage />} />
    </Routes>,
    { accounts: [testAccount('a')] },
  )
  const par = '[aria-label="Par, hole 1"]'
  await page.until(() => document.querySelector(par) !== null, 'the card')
  const field = page.find(par)
  editor = { state: 'capturing' }
  await act(async () => {
    for (const tell of toldOfBuilds) tell()
  })
  await page.shows("Getting the course's map ready")
  expect(page.find(par) === field).toBe(true)
  await page.close()
})
