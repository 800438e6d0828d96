import { expect, test } from 'vitest'
import type { BagEntry, PlayerProfile } from '../../../server/types/profile'
import { bagEntry } from '../shared/player.fixture'
import {
  addClub,
  type BagRow,
  bagRowsFromEntries,
  changeClub,
  checkBag,
  putInBag,
  removeClub,
} from './bag-rows'
import {
  formFromProfile,
  type ProfileForm,
  parseHeightInput,
  updateFromForm,
  withNews,
} from './profile-form'

const profile = (bagEntries: BagEntry[], clubBuilds: BagEntry[] = []): PlayerProfile => ({
  id: 'a',
  email: null,
  displayName: 'Pia',
  role: 'player',
  handedness: 'left',
  heightCm: null,
  ratingGender: null,
  bagEntries,
  clubBuilds,
  hasPassword: true,
})

const iron = bagEntry('7i', { yardageSource: 'custom', yardage: 150 })
const trial = bagEntry('7i', {
  id: 'demo',
  label: 'Demo 7',
  role: 'trial',
  includesUntagged: false,
})
const removed = bagEntry('4i', { id: 'old', deletedAt: '2026-01-01T00:00:00.000Z' })
const putterEntry = bagEntry('putter', { yardageSource: 'custom' })
const bag = [putterEntry, iron, bagEntry('driver')]

const sent = (form: ProfileForm) => {
  const update = updateFromForm(form)
  if (!update.ok) throw new Error(update.reason)
  return update.value.bagEntries!
}
const changeRow = (form: ProfileForm, club: string, part: Partial<BagRow>): ProfileForm => ({
  ...form,
  rows: form.rows.map(row => (row.club === club ? { ...row, ...part } : row)),
})

test('a save sends the whole bag, with the clubs on trial and the removed ones', () => {
  const form = formFromProfile(profile([...bag, trial], [removed, { ...trial, label: 'Stale' }]))
  expect(sent(form)).toEqual([bagEntry('driver'), removed, iron, trial, putterEntry])
})

test('a club that the game put on trial meanwhile is taken up, edits stay', () => {
  const before = profile([...bag, trial])
  const edited = changeRow(formFromProfile(before), '7i', { labelInput: ' Trusty ' })
  const dropped = { ...edited, offBag: edited.offBag.map(one => ({ ...one, deletedAt: 'now' })) }
  const fresh = bagEntry('driver', { id: 'new', role: 'trial' })
  const now = profile([...bag, trial, fresh])
  const form = withNews(dropped, now)
  expect(sent(form).map(({ id, label, deletedAt }) => [id, label, deletedAt])).toEqual([
    ['driver-entry', null, null],
    ['new', null, null],
    ['7i-entry', 'Trusty', null],
    ['demo', 'Demo 7', 'now'],
    ['putter-entry', null, null],
  ])
  expect(withNews(form, now)).toBe(form)
  expect(withNews(form, { ...profile([bagEntry('9i', { role: 'trial' })]), id: 'b' })).toBe(form)
})

test('what another machine has saved meanwhile stays, beside what was edited here', () => {
  const before = profile([...bag, trial, bagEntry('9i')])
  const shown = formFromProfile(before)
  const edited = { ...changeRow(shown, 'driver', { labelInput: 'Mine' }), height: '180' }
  const longer = { ...iron, yardage: 160 }
  const theirs = { ...profile([putterEntry, longer, bagEntry('driver'), bagEntry('5w')]) }
  const form = withNews(edited, { ...theirs, displayName: 'Pia B' })
  expect(form).toMatchObject({ displayName: 'Pia B', height: '180' })
  expect(form.rows.map(row => [row.club, row.labelInput, row.yardageInput])).toMatchObject([
    ['driver', 'Mine', expect.anything()],
    ['5w', '', expect.anything()],
    ['7i', '', '160'],
    ['putter', '', expect.anything()],
  ])
  // There the trial club has taken the iron's place.
  const swap = putInBag(shown, trial)
  const swapped = profile(sent({ ...shown, ...(swap.ok && swap.value) }))
  const ids = sent(withNews(edited, swapped)).map(({ id, role }) => `${id} ${role}`)
  expect(ids.sort()).toEqual(swapped.bagEntries!.map(({ id, role }) => `${id} ${role}`).sort())
})

test('the first bag that another machine saves stays the same clubs here', () => {
  const firstBag = profile(sent(formFromProfile(profile([]))))
  const edited = changeRow(formFromProfile(profile([])), 'driver', { labelInput: 'Big one' })
  const driver = { ...firstBag.bagEntries![0], label: 'Big one' }
  expect(sent(withNews(edited, firstBag))).toEqual([driver, ...firstBag.bagEntries!.slice(1)])
})

test("a trial club takes the bag club's place, which goes on trial", () => {
  const form = formFromProfile(profile([...bag, trial]))
  const moved = putInBag(form, trial)
  expect(moved.ok && sent({ ...form, ...moved.value })).toEqual([
    bagEntry('driver'),
    { ...trial, role: 'bag' },
    { ...iron, role: 'trial', label: '7 Iron', includesUntagged: false },
    putterEntry,
  ])
  expect(putInBag(changeRow(form, '7i', { yardageInput: '' }), trial)).toEqual({
    ok: false,
    reason: '7 Iron: yardage must be an integer between 20 and 450.',
  })
})

test('a player without a bag starts with fourteen clubs', () => {
  const rows = bagRowsFromEntries([trial])
  expect(rows).toHaveLength(14)
  expect(rows[0]).toMatchObject({ club: 'driver', yardageInput: '280', yardageSource: 'custom' })
  expect(new Set(rows.map(({ buildId }) => buildId)).size).toBe(14)
  expect(checkBag(rows).ok).toBe(true)
})

test.each<[string, Partial<BagRow>, object]>([
  ['an empty yardage', { yardageInput: '' }, { ok: false }],
  ['a measured yardage', { yardageSource: 'stats', yardageInput: '' }, { yardage: null }],
  ['an empty boost', { boostSource: 'custom', boostPercentInput: ' ' }, { ok: false }],
  ['a boost out of reach', { boostSource: 'custom', boostPercentInput: '101' }, { ok: false }],
  ['a boost left behind', { boostPercentInput: '150' }, { boostPercent: 0 }],
  ['a boost kept', { boostPercentInput: '20' }, { boostPercent: 20, boostSource: 'global' }],
  ['a name of blanks', { labelInput: '  ' }, { label: null }],
])('%s', (_, part, expected) => {
  const form = changeRow(formFromProfile(profile(bag)), '7i', part)
  const result = checkBag(form.rows)
  expect(result.ok ? result.value.find(({ club }) => club === '7i') : result).toMatchObject(
    expected,
  )
})

test('clubs come and go, each once, and the putter stays', () => {
  const rows = bagRowsFromEntries(bag)
  const added = addClub(rows)
  expect(added.ok && added.value.map(({ club }) => club)).toEqual(['driver', '7i', '2w', 'putter'])
  const [driver, seven, putter] = rows
  expect(changeClub(rows, seven!.uid, 'driver')).toEqual({
    ok: false,
    reason: 'Driver is already in the bag.',
  })
  const changed = changeClub(rows, seven!.uid, '8i')
  expect(changed.ok && changed.value[1]).toMatchObject({ club: '8i', yardageInput: '140' })
  expect(changed.ok && changed.value[1]!.buildId).not.toBe(seven!.buildId)
  expect(removeClub(rows, putter!.uid)).toHaveLength(3)
  const last = removeClub(removeClub(rows, driver!.uid), seven!.uid)
  expect(checkBag(last)).toMatchObject({
    reason: 'Bag must include at least one club besides the putter.',
  })
  expect(checkBag([...rows, ...bagRowsFromEntries([iron])])).toMatchObject({
    reason: 'Duplicate club in bag: 7 Iron.',
  })
})

test.each([
  ['', { value: null }],
  [' 180 ', { value: 180 }],
  ['99.5', { ok: false }],
  ['251', { ok: false }],
])('a height of "%s"', (text, expected) => expect(parseHeightInput(text)).toMatchObject(expected))
