import { createElement, type ReactNode, useState } from 'react'
import type { EditedPart } from '../../course/draft/undo/edit-notes'
import { courseDraftOperations, readCourseDraft } from './course-draft'
import { createDraftStore } from './draft-store'
import type { createDraftSubmitter } from './submit-draft'
import { forgetfulJournal } from './sync/draft-journal'
import type { DraftClient } from './sync/draft-saver'
import { DraftContext } from './use-draft'

/** The draft of a course that is being added: it takes edits at once, and no server is asked. */
export function newCourseDraft() {
  const store = createDraftStore('new', {} as DraftClient, forgetfulJournal)
  const operations = courseDraftOperations(store, {} as ReturnType<typeof createDraftSubmitter>)
  const source = { read: () => readCourseDraft(store, operations), subscribe: store.subscribe }

  /** As a step has it that edits these parts. */
  const openUndo = (parts: readonly EditedPart[]) => ({
    nextStep: store.nextPress,
    canUndo: () => source.read().undoes(parts) !== null,
    canRedo: () => source.read().redoes(parts) !== null,
    undo: () => store.undo(parts),
    redo: () => store.redo(parts),
  })
  return { store, operations, source, openUndo }
}

/** Lets its children read and edit such a draft. */
export function InNewCourse({ children }: { children: ReactNode }) {
  const [{ source }] = useState(newCourseDraft)
  return createElement(DraftContext, { value: source }, children)
}
