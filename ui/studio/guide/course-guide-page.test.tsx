// @vitest-environment happy-dom
import { act } from 'react'
import { Outlet, Route, Routes } from 'react-router'
import { expect, test, vi } from 'vitest'
import { InNewCourse } from '../../draft/new-course-draft.fixture'
import { openAt, testAccount } from '../../frame/test-app'
import { newCourseCard } from '../card/record-cells'
import CourseGuidePage from './course-guide-page'

test.each([
  { player: 'only looks', opens: 'terrain' },
  { player: 'has begun to fill it in', opens: 'club' },
  { player: 'is on the way to another step', opens: 'golf' },
])(
  'a card is there before its map; the map opens $opens if the player $player',
  async ({ opens }) => {
    let editor: object = { state: 'capturing' }
    const { course, club } = newCourseCard
    const card = {
      ...newCourseCard,
      courseId: 'links',
      title: 'Links',
      course: { ...course, name: 'Links', position: { lat: 50, lon: 1 } },
      club: { ...club, cityId: 'town' },
    }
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
    const guide = '/app/play/courses/links/guide'
    const page = await openAt(
      guide,
      <Routes>
        <Route
          path="/app/play/courses/:directoryId/guide"
          element={
            <InNewCourse>
              <Outlet />
            </InNewCourse>
          }
        >
          <Route index element={<CourseGuidePage />} />
          <Route path=":step" element={<CourseGuidePage />} />
        </Route>
      </Routes>,
      { accounts: [testAccount('a')] },
    )
    localStorage.setItem('studio-tour:off', '1')
    const name = '[data-tour="field-clubs-name"] input'
    await page.until(() => document.querySelector(name) !== null, 'the card')
    expect(page.address()).toBe(guide)
    const field = page.find(name)
    if (opens === 'club') await page.focus(field)
    if (opens === 'golf') history.pushState(null, '', `${guide}/golf`)

    editor = { state: 'waiting', reason: 'terrain_not_built' }
    await act(async () => {
      for (const tell of toldOfBuilds) tell()
    })
    await page.until(
      () => document.querySelector('[data-tone=todo]') !== null,
      'what is left to do',
    )
    await page.until(() => location.pathname === `${guide}/${opens}`, opens)
    if (opens === 'club') expect(page.find(name) === field).toBe(true)
    await page.close()
  },
)
