import { expect, test } from 'vitest'
import type { DraftChange } from '../changes/draft-change'
import { inWordsOfCard } from './in-words-of-card'
import type { DraftLists } from './merge-drafts'
import { type KnownDraft, nothingKnown, type SentSubmit, withSaveSent } from './reconcile-draft'
import { reconcileReads } from './reconcile-reads'

const grass: DraftChange = { op: 'look', field: 'grass', value: 'bent', from: 'rye' }
const soil: DraftChange = { op: 'look', field: 'soil', value: 'red', from: 'brown' }
const tree = (number: number): DraftChange => ({
  op: 'tree',
  edit: { op: 'add', ref: `new:${number}`, tree: { lon: number, lat: 0 } },
})

const stampAt = (second: number) => new Date(second * 1000).toISOString()
const storedAt = (second: number, batches: DraftLists) => ({
  baseRevision: '1',
  batches,
  updatedAt: stampAt(second),
})
/** The server was last heard to have this at second 1. */
const knownAs = (lists: DraftLists): KnownDraft<SentSubmit> => ({
  ...nothingKnown,
  baseRevision: '1',
  revision: '1',
  lists,
  server: { state: 'stored', updatedAt: stampAt(1) },
})
const submitOf = (id: string, second: number, draft: DraftLists): SentSubmit => {
  const { batches: _, ...stored } = storedAt(second, draft)
  const sent = { lists: draft, draft, mapOpposites: draft.flat().map(() => null) }
  return { ...sent, id, revision: '1', hadDraft: true, stored, at: second, neverArrived: false }
}

test('an edit whose save went unheard, and which was taken out since, stays out', () => {
  const known = withSaveSent(knownAs([]), [[grass]], 0)
  const read = { draft: storedAt(3, [[soil, grass]]), revision: '1' }
  const mine = { baseRevision: '1', lists: [] }
  expect(reconcileReads({ known, mine }, [read], [], 0).mine.lists).toEqual([[soil]])
})

test("a yardage that the card has by now is nobody's edit anew, and the other window's holds", () => {
  const [teeId, holeId, rowId] = [1, 2, 3].map(id => `0000000${id}-0000-4000-8000-000000000000`)
  const card = {
    course: { clubId: null },
    holes: [{ id: holeId!, number: 1 }],
    tees: [{ id: teeId!, name: 'White', isCombo: false }],
    yardages: [{ id: rowId!, teeId: teeId!, holeId: holeId!, yardage: 250 }],
  }
  const cell = (value: number, from: number | null): DraftChange => ({
    op: 'field',
    table: 'hole_tees',
    rowId: rowId!,
    field: 'yardage',
    value,
    from,
  })
  const known = knownAs([[{ op: 'addYardages', teeId: teeId!, yardages: { 1: 365 } }]])
  const mine = { baseRevision: '1', lists: [[cell(365, null)]] }
  const read = { draft: storedAt(2, [[cell(345, 250)]]), revision: '1' }
  const reworded = (lists: DraftLists) => inWordsOfCard(lists, card, 'c1')
  const { lists } = reconcileReads({ known, mine }, [read], [], 0, reworded).mine
  expect(lists).toEqual([[cell(345, 250)]])

  // What is stored is told by identity.
  const unchanged = { draft: storedAt(1, known.lists), revision: '1' }
  const asStored = reconcileReads({ known, mine }, [unchanged], [], 0, reworded).known
  expect(asStored.lists[0]).toBe(known.lists[0])
  // Nor is it anything new once it went in.
  const submit = submitOf('theirs', 2, known.lists)
  const after = { draft: null, revision: '2' }
  const elsewhere = [{ submit, madeRevision: '2' }]
  const rest = reconcileReads({ known, mine }, [after], elsewhere, 0, reworded).mine
  expect(rest.lists).toEqual([])
})

test('an edit that was taken out and made again while nothing was heard is there once more', () => {
  const known = withSaveSent(knownAs([[grass]]), [], 0)
  const read = { draft: storedAt(3, [[soil]]), revision: '1' }
  const mine = { baseRevision: '1', lists: [[grass]] }
  expect(reconcileReads({ known, mine }, [read], [], 0).mine.lists).toEqual([[soil], [grass]])
})

test.each([
  ['was heard to have gone in', '2'],
  ['went in unheard', null],
])(
  'a submit of another window that %s takes what this one had saved unheard',
  (_, madeRevision) => {
    const known = withSaveSent(knownAs([[tree(1)]]), [[tree(1)], [tree(2)]], 0)
    const mine = { baseRevision: '1', lists: [[tree(1)], [tree(2)], [tree(3)]] }
    const submit = submitOf('theirs', 2, [[tree(1)], [tree(2)], [soil]])
    // The other window has begun a new draft by now.
    const read = { draft: storedAt(5, [[grass]]), revision: '2' }
    const result = reconcileReads({ known, mine }, [read], [{ submit, madeRevision }], 0)
    expect(result.mine.lists).toEqual([[grass], [tree(3)]])
    expect(result.published).toHaveLength(1)
  },
)

test('a submit that never arrived does not go in after another window has submitted the same', () => {
  const own = submitOf('own', 1, [[tree(1)]])
  const known = { ...knownAs([[tree(1)]]), submit: own }
  const mine = { baseRevision: '1', lists: [[tree(1)]] }
  const theirs = submitOf('theirs', 2, [[tree(1)], [soil]])
  const result = reconcileReads(
    { known, mine },
    [{ draft: null, revision: '2' }],
    [own, theirs].map(submit => ({ submit, madeRevision: null })),
    0,
  )
  expect(result.mine.lists).toEqual([])
  expect(result.known.submit).toBeNull()
})

test('a submit that went in after the draft was read is not taken for one that the draft has outlived', () => {
  const lists = [[tree(1)]]
  const submit = submitOf('theirs', 1, lists)
  // Somebody else's version came in between.
  const read = { draft: storedAt(1, lists), revision: '2' }
  const mine = { baseRevision: '1', lists }
  const elsewhere = [{ submit, madeRevision: '3' }]
  const early = reconcileReads({ known: knownAs(lists), mine }, [read], elsewhere, 0)
  expect(early.known.revision).toBe('2')
  const later = reconcileReads(early, [{ draft: null, revision: '3' }], elsewhere, 0)
  expect([early.published, later.published].map(({ length }) => length)).toEqual([0, 1])
  expect(later.mine.lists).toEqual([])
})

test('an edit that was taken out stays out when another window submits one part and puts back the rest', () => {
  const draft = [[tree(1)], [soil, grass]]
  const mine = { baseRevision: '1', lists: [[tree(1)], [soil]] }
  const submit = { ...submitOf('theirs', 2, draft), lists: [[tree(1)]], mapOpposites: [null] }
  const read = { draft: storedAt(5, [[soil, grass]]), revision: '2' }
  const elsewhere = [{ submit, madeRevision: '2' }]
  const result = reconcileReads({ known: knownAs(draft), mine }, [read], elsewhere, 0)
  expect(result.mine.lists).toEqual([[soil]])
})

test('what another window adds to a first save that went unheard, and takes out again, stays out', () => {
  const first = [[tree(1)]]
  const known = withSaveSent({ ...knownAs([]), server: { state: 'missing' } }, first, 0)
  const baseRevision = '1'
  const added = { draft: storedAt(2, [[tree(1)], [grass]]), revision: '1' }
  const seen = reconcileReads({ known, mine: { baseRevision, lists: first } }, [added], [], 0)
  expect(seen.mine.lists).toEqual([[tree(1)], [grass]])
  const takenOut = { draft: storedAt(3, first), revision: '1' }
  expect(reconcileReads(seen, [takenOut], [], 0).mine.lists).toEqual(first)
})

test('what another window left out of a submit, and has taken out since, stays out', () => {
  const submit = { ...submitOf('theirs', 2, [[tree(1)], [grass]]), lists: [[tree(1)]] }
  const mine = { baseRevision: '1', lists: [[tree(1)]] }
  const read = { draft: storedAt(5, [[soil]]), revision: '2' }
  const elsewhere = [{ submit, madeRevision: '2' }]
  const { lists } = reconcileReads({ known: knownAs([[tree(1)]]), mine }, [read], elsewhere, 0).mine
  expect(lists).toEqual([[soil]])
})
