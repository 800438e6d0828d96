// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import { localMetreProjection } from '../../../course/layout/holes/hole-measures'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import type { CourseDraft } from '../../draft/course-draft'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { DraftContext } from '../../draft/use-draft'
import { openScreen } from '../../kit/test-screen'
import { HoleList } from './hole-list'
import { useLayoutEditing } from './use-layout-editing'

const pin = (key: string) => ({ key, kind: 'pin' as const, label: null, lon: 0, lat: 0 })
const hole = (holeNumber: number) => ({
  holeNumber,
  par: 3,
  cardYardages: {},
  elements: ['front', 'middle', 'back'].map(name => pin(`pin-${holeNumber}-${name}`)),
})
const options = {
  readAt: 0,
  projection: localMetreProjection({ lon: 0, lat: 0 }),
  greens: [],
}
const slope = { slopeAt: () => null, loading: false, failed: false, isTooWide: false }

const Holes = (course: { directoryId: string; layout: DirectoryHoleLayout }) => (
  <HoleList
    layout={course.layout}
    editing={useLayoutEditing({ ...options, ...course })}
    slope={slope}
  />
)

async function openHoles(
  holes: DirectoryHoleLayout['holes'] = [hole(1), hole(2)],
  lines: CourseDraft['lines'] = [],
) {
  const layout = { holes, center: { lon: 0, lat: 0 } } as DirectoryHoleLayout
  const directoryId = crypto.randomUUID()
  let changes: readonly DraftChange[] = []
  const draft: CourseDraft = {
    ...newCourseDraft().source.read(),
    lines,
    slot: () => changes,
    setSlot: (_name, next) => {
      changes = next
    },
  }
  const source = { read: () => draft, subscribe: () => () => {} }
  const list = () => (
    <DraftContext value={source}>
      <Holes directoryId={directoryId} layout={layout} />
    </DraftContext>
  )
  const screen = await openScreen(list())
  return { ...screen, redraw: () => screen.show(list()), edits: () => changes }
}

test('a double click on the "×" of a pin leaves the next one, which a third click removes', async () => {
  const { find, redraw, edits } = await openHoles()
  const removed = ['pin-1-front', 'pin-1-front', 'pin-1-middle']
  for (const [index, key] of removed.entries()) {
    const click = new MouseEvent('click', { bubbles: true, detail: index + 1 })
    await act(async () => find('[aria-label="Remove pin 1"]').dispatchEvent(click))
    await redraw()
    expect(edits().at(-1)).toEqual({ op: 'layoutRemove', key })
  }
})

test('tees that wait to be submitted are told of', async () => {
  const removed = { change: { op: 'removeTee', name: 'Red' }, origin: { part: 'card' } } as const
  const told = 'shows here once it is submitted'
  expect((await openHoles()).text()).not.toContain(told)
  expect((await openHoles([hole(1)], [removed])).text()).toContain(told)
  const par = { op: 'field', table: 'holes', rowId: 'h1', field: 'par', value: 5, from: 4 } as const
  const typed = { change: par, origin: { part: 'card' } } as const
  expect((await openHoles([hole(1)], [typed])).text()).not.toContain(told)
})

test('whoever goes on to another hole places nothing on the one before', async () => {
  const { find, click, text } = await openHoles()
  await click(find('[title="Place a pin on the green"]'))
  expect(text()).toContain('to place a pin for Hole 1')
  await click(find('[aria-label="Hole 2"] [title^="Show this hole"]'))
  expect(text()).not.toContain('to place a pin')
  // Without going back there first.
  await click(find('[aria-label="Hole 1"] [title="Place a pin on the green"]'))
  expect(text()).toContain('to place a pin for Hole 1')
  expect(find('[data-active]').getAttribute('aria-label')).toBe('Hole 1')
})

test('a hole that is opened comes into view, also for whoever comes back', async () => {
  const { find, click, show, redraw } = await openHoles()
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView')
  await click(find('[aria-label="Hole 2"] [title^="Show this hole"]'))
  expect(scroll.mock.contexts).toEqual([find('[aria-label="Hole 2"]').parentElement])
  await show(null)
  await redraw()
  expect(find('[aria-label="Hole 2"]').textContent).toContain('Tee Boxes')
  expect(scroll.mock.contexts[1]).toBe(find('[aria-label="Hole 2"]').parentElement)
})

test('a tee box whose tee is not on the card can be removed, and a second pin for a day says what becomes of it', async () => {
  const place = { lon: 0, lat: 0 }
  const elements: HoleElement[] = [
    { ...place, key: 'tee-1-Gold', kind: 'teeBox', label: 'Gold' },
    { ...place, key: 'pin-1-friday', kind: 'pin', pinDay: 'friday' },
    { ...place, key: 'pin-1-7', kind: 'pin', pinDay: 'friday' },
  ]
  const { find, click, text, edits } = await openHoles([{ ...hole(1), elements }])
  expect(text().match(/Pin \d has this day, too/g)).toEqual(['Pin 1 has this day, too'])
  await click(find('[aria-label="Remove the Gold tee box"]'))
  expect(edits()).toEqual([{ op: 'layoutRemove', key: 'tee-1-Gold' }])
})
