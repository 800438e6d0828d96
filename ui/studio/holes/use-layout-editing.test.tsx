// @vitest-environment happy-dom
import { act, type PointerEvent } from 'react'
import { expect, test } from 'vitest'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import { layoutParts } from '../../../course/draft/undo/edit-notes'
import { localMetreProjection } from '../../../course/layout/holes/hole-measures'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { DraftContext } from '../../draft/use-draft'
import { openScreen } from '../../kit/test-screen'
import { type LayoutActions, type LayoutEditing, useLayoutEditing } from './use-layout-editing'

const at = (lat: number) => ({ lon: 0, lat })
const tee = (holeNumber: number): HoleElement => ({
  key: `tee-${holeNumber}`,
  kind: 'teeBox',
  ...at(0),
})
const hole = (holeNumber: number) => ({
  holeNumber,
  par: 3,
  cardYardages: {},
  elements: [
    tee(holeNumber),
    { key: `pin-${holeNumber}`, kind: 'pin' as const, pinDay: 'thursday' as const, ...at(1) },
  ],
})

type StepProps = { course: Parameters<typeof useLayoutEditing>[0]; show(now: LayoutEditing): void }

function Step({ course, show }: StepProps) {
  show(useLayoutEditing(course))
  return null
}

async function openLayout(more: Partial<DirectoryHoleLayout> = {}) {
  const { source } = newCourseDraft()
  const course = {
    directoryId: crypto.randomUUID(),
    layout: { holes: [1, 2, 3].map(hole), center: at(0), ...more } as DirectoryHoleLayout,
    readAt: 0,
    projection: localMetreProjection(at(0)),
    greens: [],
  }
  let editing: LayoutEditing
  const show = (now: LayoutEditing) => {
    editing = now
  }
  await openScreen(
    <DraftContext value={source}>
      <Step course={course} show={show} />
    </DraftContext>,
  )
  return {
    shown: () => editing,
    work: (task: (actions: LayoutActions) => void) => act(async () => task(editing.actions)),
    undo: () => act(async () => source.read().undo(layoutParts)),
    changes: () => source.read().slot('layout'),
  }
}

test('an open hole that gets another number stays open, and what is placed there is its own', async () => {
  const { shown, work, changes } = await openLayout()
  await work(({ requestPlacing }) => requestPlacing({ holeNumber: 1, type: 'pin', label: null }))
  await work(({ moveHole }) => moveHole(0, 2))
  await work(({ moveHole }) => moveHole(0, 1))
  expect(shown()).toMatchObject({ activeHole: 3, placing: { holeNumber: 3 } })
  await work(({ tap }) => tap(at(2)))
  const pin = { kind: 'pin', ...at(2), pinDay: 'friday' }
  expect(shown().active?.elements).toMatchObject([{ key: 'tee-1' }, { key: 'pin-1' }, pin])
  expect(changes()[0]).toMatchObject({ op: 'layoutAdd', holeNumber: 1 })
  expect(shown().placing).toBeNull()
})

test('an open hole that gets its number back by Undo stays open', async () => {
  const { shown, work, undo } = await openLayout()
  await work(({ selectHole }) => selectHole(3))
  await work(({ moveHole }) => moveHole(2, 0))
  expect(shown()).toMatchObject({ activeHole: 1, reveal: null })
  await undo()
  expect(shown()).toMatchObject({ activeHole: 3, reveal: { holeNumber: 3 } })
})

test('the map goes to a hole that is opened, and stays for one that is yet to be placed', async () => {
  const { shown, work } = await openLayout({ holes: [hole(1), { ...hole(2), elements: [] }] })
  await work(({ selectHole }) => selectHole(2))
  expect(shown()).toMatchObject({ activeHole: 2, visits: 0 })
  await work(({ selectHole }) => selectHole(1))
  expect(shown()).toMatchObject({ activeHole: 1, visits: 1 })
})

test('a key of undo lets go of what is dragged, which goes back', async () => {
  const { shown, work, changes } = await openLayout()
  const place = { clientX: 0, clientY: 0, pointerId: 1 }
  const currentTarget = { ownerSVGElement: { setPointerCapture() {} } }
  const press = { ...place, currentTarget } as unknown as PointerEvent<SVGElement>
  const latOfTee = () => shown().active?.elements[0]?.lat
  await work(({ startDrag, takeHold, dragTo }) => {
    startDrag(tee(1), press)
    takeHold(at(0))
    dragTo(at(3), { ...place, clientX: 30 })
  })
  expect(latOfTee()).toBe(3)
  await work(() => dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true })))
  await work(({ drop }) => drop())
  expect([latOfTee(), changes()]).toEqual([0, []])
})

test('a target pin keeps the name that its hitting spot has for it, and takes that along', async () => {
  const { shown, work, changes } = await openLayout({ holes: [hole(1)], isPracticeFacility: true })
  await work(({ requestPlacing }) => requestPlacing({ holeNumber: 1, type: 'pin', label: null }))
  await work(({ tap }) => tap(at(2)))
  const { key } = shown().active!.elements.at(-1)!
  await work(({ updateLayoutElement }) => updateLayoutElement('tee-1', { target: key }))
  expect(changes()).toMatchObject([
    { ref: key, pinDay: null },
    { key: 'tee-1', target: key },
  ])
  await work(({ deleteLayoutElement }) => deleteLayoutElement(key))
  expect(changes()).toEqual([])
})
