/**
 * The profile as the player edits it. A save sends the whole bag, so the form
 * must also hold every club that is on trial or was removed.
 */
import type { BagEntry, PlayerProfile, ProfileUpdate } from '../../../server/types/profile'
import { allBagEntries, isActiveBagEntry } from '../shared/bag'
import { compareClubs } from '../shared/clubs'
import { type BagRow, bagRowsFromEntries, type Checked, checkBag, refused } from './bag-rows'

export const heightRange = { min: 100, max: 250 }

export type ProfileForm = {
  userId: string
  displayName: string
  handedness: PlayerProfile['handedness']
  height: string
  ratingGender: NonNullable<PlayerProfile['ratingGender']> | ''
  rows: readonly BagRow[]
  /** On trial or removed. */
  offBag: readonly BagEntry[]
  /** The entries that the form has taken up, whatever became of them. */
  known: ReadonlySet<string>
  /** The player has changed something since it was filled. */
  isEdited: boolean
}

const offBagEntries = (user: PlayerProfile) =>
  allBagEntries(user).filter(entry => !isActiveBagEntry(entry))

const idsOf = (user: PlayerProfile) => allBagEntries(user).map(({ id }) => id)

export const formFromProfile = (user: PlayerProfile): ProfileForm => ({
  userId: user.id,
  displayName: user.displayName,
  handedness: user.handedness,
  height: typeof user.heightCm === 'number' ? String(user.heightCm) : '',
  ratingGender: user.ratingGender ?? '',
  rows: bagRowsFromEntries(user.bagEntries),
  offBag: offBagEntries(user),
  known: new Set(idsOf(user)),
  isEdited: false,
})

/** The form of what was just saved from the shown one, whose rows stay in use. */
export function formAfterSave(user: PlayerProfile, { rows: shown }: ProfileForm): ProfileForm {
  const saved = formFromProfile(user)
  const uidOf = (row: BagRow) => shown.find(({ buildId }) => buildId === row.buildId)?.uid
  return { ...saved, rows: saved.rows.map(row => ({ ...row, uid: uidOf(row) ?? row.uid })) }
}

/** Takes up clubs that the game put on trial since; everything else stays as the player has it. */
export function withNewTrials(form: ProfileForm, user: PlayerProfile): ProfileForm {
  const unseen = offBagEntries(user).filter(({ id }) => !form.known.has(id))
  if (unseen.length === 0 || user.id !== form.userId) return form
  return {
    ...form,
    offBag: [...form.offBag, ...unseen],
    known: new Set([...form.known, ...unseen.map(({ id }) => id)]),
  }
}

/** Whether leaving the form would lose anything: who takes an edit back has nothing to save. */
export const isUnsaved = (form: ProfileForm, user: PlayerProfile | undefined): boolean =>
  form.isEdited && (!user || textOf(form) !== textOf(formFromProfile(user)))

const textOf = ({ known, isEdited, ...fields }: ProfileForm) =>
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
  // Who saves while leaving passes the field's own check by.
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
