/** What a window keeps of a draft on this machine, driven by a test. */
import type { DraftList } from '../../course/draft/content/draft-lists'
import { nothingKnown } from '../../course/draft/merge/reconcile-draft'
import { draftJournalOf } from '../../ui/draft/sync/draft-journal'

const journal = draftJournalOf('ann', 'c1')

const begun = Date.now()

const edits = { lists: [], draft: [], mapOpposites: [] }
const submitAt = (id: string, at: number) => {
  const sent = {
    id,
    at: begun + at,
    revision: '1',
    hadDraft: true,
    stored: null,
    neverArrived: false,
  }
  return { ...edits, ...sent }
}
const unheard = {
  ...submitAt('s', 0),
  text: 'as sent',
  changeset: { baseRevision: '1', changes: [] },
}

/** The same for an edit all along, as in a draft. */
const lists = new Map<string, DraftList>()
const listOf = (value: string) => {
  const list = lists.get(value) ?? [{ op: 'look', field: 'grass', value, from: null }]
  lists.set(value, list)
  return list
}

let written = 0
const { put } = IDBObjectStore.prototype
IDBObjectStore.prototype.put = function (...given) {
  if (this.name === 'lists') written++
  return put.apply(this, given)
}

const driver = {
  async read() {
    const kept = await journal.read()
    return kept.map(({ mine }) =>
      mine.lists.flat().map(change => 'value' in change && change.value),
    )
  },
  /** Answers how much of it was not on the disk yet. */
  async keep(...values: string[]) {
    written = 0
    const mine = { baseRevision: '1', lists: values.map(listOf) }
    const known = { ...nothingKnown, submit: unheard }
    await journal.write({ mine, known, unnamed: null }, false)
    return written
  },
  /** The server has everything. */
  saved: (isLast: boolean) => journal.write(null, isLast),
  unheard: async () => (await journal.read()).map(({ known }) => known.submit),
  submits: async () =>
    (await journal.submits()).map(({ submit, madeRevision }) => `${submit.id} ${madeRevision}`),
  noteSubmit(id: string, at: number, madeRevision: string | null) {
    return journal.noteSubmit({ submit: submitAt(id, at), madeRevision })
  },
}

declare global {
  interface Window {
    journal: typeof driver
  }
}
window.journal = driver
