// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test } from 'vitest'
import type { DraftContent } from '../../course/draft/content/draft-content'
import { openScreen } from '../kit/test-screen'
import { courseDraftOperations, readCourseDraft } from './course-draft'
import { createDraftStore } from './draft-store'
import type { createDraftSubmitter } from './submit-draft'
import { forgetfulJournal } from './sync/draft-journal'
import type { DraftClient } from './sync/draft-saver'
import { DraftContext, useDraft } from './use-draft'
import { useWithSubmitted } from './use-with-submitted'

const lookOf = ({ look }: DraftContent) => look

/** A course with a ground of its own, and a draft that may change it and the grass. */
function Ground({ course, readAt }: { course: string; readAt: number }) {
  const look = useWithSubmitted(
    useDraft(draft => draft.look),
    lookOf,
    readAt,
  )
  return [look.get('ground')?.value ?? course, look.get('grass')?.value].join(' ').trim()
}

async function openGround() {
  const store = createDraftStore('new', {} as DraftClient, forgetfulJournal)
  const operations = courseDraftOperations(store, {} as ReturnType<typeof createDraftSubmitter>)
  const source = { read: () => readCourseDraft(store, operations), subscribe: store.subscribe }
  const draw = (course: string, readAt: number) => (
    <DraftContext value={source}>
      <Ground course={course} readAt={readAt} />
    </DraftContext>
  )
  const screen = await openScreen(draw('parkland', 1))
  await act(async () => operations.setLook([['ground', { value: 'desert', from: null }]]))
  return {
    store,
    setGrass: (value: string) =>
      act(async () => operations.setLook([['grass', { value, from: null }]])),
    text: screen.text,
    show: (course: string, readAt: number) => screen.show(draw(course, readAt)),
  }
}

test('what was submitted stays in sight until the course is read with it', async () => {
  const { store, text, show, setGrass } = await openGround()
  await act(async () => {
    store.patch({ unreadSubmits: [{ content: store.state().content, since: 2 }] })
    store.empty()
  })
  expect(text()).toBe('desert')
  // An answer from before may come at that very moment.
  await show('parkland', 2)
  await setGrass('dry')
  expect(text()).toBe('desert dry')
  await show('heath', 3)
  expect(text()).toBe('heath dry')
})

test('what was discarded is gone at once', async () => {
  const { store, text } = await openGround()
  await act(async () => store.empty())
  expect(text()).toBe('parkland')
})
