/** What a window keeps of a draft on this machine, driven by a test. */
import { nothingKnown } from '../../course/draft/reconcile-draft'
import { draftJournalOf } from '../../ui/draft/draft-journal'

const journal = draftJournalOf('ann', 'c1')

const begun = Date.now()

const driver = {
  async read() {
    const kept = await journal.read()
    return kept.map(({ mine }) =>
      mine.lists.flat().map(change => 'value' in change && change.value),
    )
  },
  keep: (...values: string[]) =>
    journal.write({
      mine: {
        baseRevision: '1',
        lists: values.map(value => [{ op: 'look', field: 'grass', value, from: null }]),
      },
      known: nothingKnown,
      unnamed: null,
    }),
  submits: async () =>
    (await journal.submits()).map(({ submit, arrivedAt }) => `${submit.id} ${arrivedAt}`),
  noteSubmit(id: string, at: number, arrivedAt: string | null) {
    const edits = { lists: [], draft: [], mapOpposites: [] }
    const sent = { id, at: begun + at, revision: '1', hadDraft: true, stored: null, isOut: false }
    return journal.noteSubmit({ submit: { ...edits, ...sent }, arrivedAt })
  },
}

declare global {
  interface Window {
    journal: typeof driver
  }
}
window.journal = driver
