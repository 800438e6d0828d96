/**
 * The profile as the player edits it. A save sends the whole bag, so the form
 * must also hold every club that is on trial or was removed.
 */
import type { BagEntry, PlayerProfile, ProfileUpdate } from '../../../server/types/profile'
import { rebaseForm } from '../../frame/rebase-form'
import { allBagEntries, isActiveBagEntry } from '../shared/bag'
import { compareClubs } from '../shared/clubs'
import { type BagRow, bagRowsFromEntries, type Checked, checkBag, refused } from './bag-rows'
import { joinLists } from './join-lists'

export const heightRange = { min: 100, max: 250 }

type Fields = {
  userId: string
  displayName: string
  handedness: PlayerProfile['handedness']
  height: string
  ratingGender: NonNullable<PlayerProfile['ratingGender']> | ''
  rows: readonly BagRow[]
  /** On trial or removed. */
  offBag: readonly BagEntry[]
}

export type ProfileForm = Fields & {
  /** The profile as it was last taken up, and what it filled in; none before the first. */
  read: { user: PlayerProfile; fields: Fields } | null
  /** The player has changed something since it was filled. */
  isEdited: boolean
}

const offBagEntries = (user: PlayerProfile) =>
  allBagEntries(user).filter(entry => !isActiveBagEntry(entry))

export function formFromProfile(user: PlayerProfile): ProfileForm {
  const fields: Fields = {
    userId: user.id,
    displayName: user.displayName,
    handedness: user.handedness,
    height: typeof user.heightCm === 'number' ? String(user.heightCm) : '',
    ratingGender: user.ratingGender ?? '',
    rows: bagRowsFromEntries(user.bagEntries),
    offBag: offBagEntries(user),
  }
  return { ...fields, read: { user, fields }, isEdited: false }
}

/**
 * Takes up what another machine or the game has changed, value by value. What the player has changed
 * here since `before` stays, and the shown rows stay in use.
 */
export function withNews(
  form: ProfileForm,
  user: PlayerProfile,
  before = form.read?.fields,
): ProfileForm {
  if (!before || form.read?.user === user || user.id !== form.userId) return form
  const now = formFromProfile(user)
  const rowsBefore = before.rows.map(row => ({ ...row, uid: '' }))
  const rows = joinLists(form.rows, rowsBefore, now.rows, ({ club }) => club)
  const inBag = new Set(rows.map(({ buildId }) => buildId))
  // One that is no longer off the bag was put in it, and another may have its place there by now.
  const nowOffBag = [...now.offBag, ...before.offBag]
  const offBag = joinLists(form.offBag, before.offBag, nowOffBag, ({ id }) => id)
  return {
    ...rebaseForm<Fields>(form, before, now),
    rows: rows.toSorted(compareClubs),
    offBag: offBag.filter(({ id }) => !inBag.has(id)),
    read: now.read,
    isEdited: form.isEdited && form !== before,
  }
}

/** Whether leaving the form would lose anything. An edit that was taken back is nothing to save. */
export const isUnsaved = (form: ProfileForm, user: PlayerProfile | undefined): boolean =>
  form.isEdited && (!user || textOf(form) !== textOf(formFromProfile(user)))

const textOf = ({ read, isEdited, ...fields }: ProfileForm) =>
  // Rows get a new uid with every filling.
  JSON.stringify(fields, (key, value) => (key === 'uid' ? undefined : value))

export function parseHeightInput(text: string): Checked<number | null> {
  if (text.trim() === '') return { ok: true, value: null }
  const height = Number(text)
  const { min, max } = heightRange
  return Number.isInteger(height) && height >= min && height <= max
    ? { ok: true, value: height }
    : refused(`Height must be a whole number of centimetres between ${min} and ${max}, or empty.`)
}

export function updateFromForm(form: ProfileForm): Checked<ProfileUpdate> {
  // Saving while leaving skips the field's own check.
  if (form.displayName === '') return refused('Display name is required.')
  const height = parseHeightInput(form.height)
  if (!height.ok) return height
  const bag = checkBag(form.rows)
  if (!bag.ok) return bag
  return {
    ok: true,
    value: {
      displayName: form.displayName,
      handedness: form.handedness,
      heightCm: height.value,
      ratingGender: form.ratingGender || null,
      bagEntries: [...bag.value, ...form.offBag].sort(compareClubs),
    },
  }
}
