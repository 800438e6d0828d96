import { expect, test } from 'vitest'
import { canonicalJson } from '../changes/canonical-json'
import type { DraftChange, LayoutMove, LookChange, MapBatchChange } from '../changes/draft-change'
import { mapHistoryOf } from '../changes/map-history'
import { withMadeFrom } from '../shapes/made-from'
import { gameEditsTakenRecords, takeBackGameEdit, takeBackMapOps } from './game-edits-taken'

const move = (lon: number): LayoutMove => ({
  op: 'layoutMove',
  key: 'tee-1-White',
  kind: 'teeBox',
  holeNumber: 1,
  to: { lon, lat: 1 },
})
const look: LookChange = { op: 'look', field: 'grass', value: 'bent', from: null }
const remove: MapBatchChange = { op: 'remove', unitId: 'a' }

test('one edit of the game is taken back as far as the draft still has it', () => {
  const changes: DraftChange[] = [move(2), look, remove, { op: 'groundBlock' } as DraftChange]
  const pairs = new Map([[changes[0] as LayoutMove, { before: move(1), after: move(2) }]])
  const edits = [
    { seq: 4, kind: 'tee' },
    { seq: 5, kind: 'undo' },
  ]
  const [record, ...others] = gameEditsTakenRecords(edits, changes, [[4], [4], [4], [4]], pairs)
  expect(others).toEqual([])
  expect(record).toMatchObject({ seq: 4, state: 'draft', ground: true })

  const map = mapHistoryOf([[remove, { op: 'remove', unitId: 'b' }]])
  const whole = takeBackGameEdit(record!, {
    layout: [move(2)],
    look: new Map([['grass', 'bent']]),
    map,
  })
  expect(whole).toMatchObject({
    found: 3,
    missing: 0,
    layoutChanged: true,
    looksChanged: ['grass'],
  })
  expect(whole.draft.layout).toEqual([move(1)])
  expect(whole.draft.look.get('grass')).toBeNull()
  expect(whole.draft.map?.batches).toEqual([[{ op: 'remove', unitId: 'b' }]])

  // Moved again, and given another look, in the studio.
  const changed = { layout: [move(3)], look: new Map([['grass', 'rye']]), map: null }
  const nothing = takeBackGameEdit(record!, changed)
  expect(nothing).toMatchObject({ found: 0, missing: 3, layoutChanged: false, looksChanged: [] })
  expect(nothing.draft.layout).toEqual([move(3)])
})

test('equal changes are taken out as often as they are asked for, the newest first', () => {
  const text = canonicalJson({ unitId: 'a', op: 'remove', after: undefined })
  const other: MapBatchChange = { op: 'remove', unitId: 'b' }
  const map = { batches: [[remove], [other, remove], [remove]], cursor: 2 }
  expect(takeBackMapOps(map, [text]).map.batches).toEqual([[remove], [other]])
  const all = takeBackMapOps(map, [text, text, text])
  expect([all.found, all.map.batches]).toEqual([2, [[other]]])
  expect(takeBackMapOps(map, []).map).toBe(map)
})

test('a change is found although the draft has noted what it was made from', () => {
  const change: MapBatchChange = { op: 'unit', unitId: 'a', value: { type: 'barn' } }
  const unit = { id: 'a', slot: 'osmCtx.houseRings' as const, value: { type: 'house' } }
  const sources = { version: 1 as const, context: {}, units: [unit], pointLists: [] }
  const noted = withMadeFrom(
    { batches: [[change]], cursor: 1 },
    { batches: [], cursor: 0 },
    sources,
  )
  expect(noted.batches).toEqual([[{ ...change, from: unit.value }]])
  expect(takeBackMapOps(noted, [canonicalJson(change)]).found).toBe(1)
})
