import { type FormEvent, useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import type { BagEntry, PlayerProfile } from '../../../server/types/profile'
import { failureText } from '../../frame/failure-text'
import { Page } from '../../frame/page'
import { ReadState } from '../../frame/read-state'
import { useLeaveGuard } from '../../frame/unsaved-changes'
import { Button } from '../../kit/button'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'
import { PageHeader } from '../../kit/page-header'
import { onFirstClick, onRemoveClick } from '../../kit/second-click'
import { SelectField } from '../../kit/select-field'
import { TextField } from '../../kit/text-field'
import { showToast } from '../../kit/toast'
import { bagEntryName, isOnTrial } from '../shared/bag'
import { clubIds, clubName, compareClubs } from '../shared/clubs'
import shared from '../shared/player.module.css'
import { useProfile } from '../shared/profile-query'
import { useClubDistances } from '../shared/stats-queries'
import { BagRowEditor } from './bag-row-editor'
import {
  addClub,
  type BagRow,
  bagRowsFromEntries,
  type Checked,
  changeClub,
  putInBag,
  removeClub,
} from './bag-rows'
import { PasswordSection } from './password-section'
import {
  formFromProfile,
  heightRange,
  isUnsaved,
  type ProfileForm,
  updateFromForm,
  withNews,
} from './profile-form'
import styles from './profile-page.module.css'
import { useSaveProfile } from './use-save-profile'

const handednessOptions = [
  { value: 'right', label: 'Right' },
  { value: 'left', label: 'Left' },
] as const

const ratingGenderOptions = [
  { value: '', label: 'Not set' },
  { value: 'men', label: "Men's ratings" },
  { value: 'women', label: "Women's ratings" },
] as const

export function ProfilePage() {
  const profile = useProfile()
  const user = profile.data?.user
  return (
    <Page className={styles.page}>
      <PageHeader
        title="Profile"
        description="Update your player profile and simulator defaults."
      />
      {!user && (
        <ReadState
          read={profile}
          loading="Loading profile..."
          failed="Could not load your profile:"
        />
      )}
      {/* Its usual clubs would pass for the player's own. */}
      {(user || !profile.isFetched) && <ProfileEditor user={user} />}
      {user && <PasswordSection hasPassword={user.hasPassword} />}
    </Page>
  )
}

/** What the fields show until the profile is there. */
const emptyForm: ProfileForm = {
  userId: '',
  displayName: '',
  handedness: 'right',
  height: '',
  ratingGender: '',
  rows: bagRowsFromEntries(null),
  offBag: [],
  read: null,
  isEdited: false,
}

function ProfileEditor({ user }: { user: PlayerProfile | undefined }) {
  const [form, setForm] = useState(() => (user ? formFromProfile(user) : emptyForm))
  const [problem, setProblem] = useState('')
  const saving = useSaveProfile((saved, sent) => {
    setProblem('')
    // What was changed while it was saved waits for the next save.
    setForm(now => withNews(now, saved, sent))
  })
  if (user) {
    const current = user.id === form.userId ? withNews(form, user) : formFromProfile(user)
    if (current !== form) setForm(current)
  }

  const change = (part: Partial<ProfileForm>) =>
    setForm(before => ({ ...before, ...part, isEdited: true }))
  function tryChange<Value>(next: Checked<Value>, apply: (value: Value) => Partial<ProfileForm>) {
    setProblem(next.ok ? '' : next.reason)
    if (next.ok) change(apply(next.value))
  }

  /** Why the form cannot be saved, if so. The page shows it beside the button. */
  function check(): string {
    const update = updateFromForm(form)
    const reason = update.ok ? '' : update.reason
    saving.reset()
    setProblem(reason)
    return reason
  }

  function save(event: FormEvent) {
    event.preventDefault()
    if (!saving.isPending && !check()) saving.mutate(form)
  }

  useLeaveGuard({
    isDirty: () => isUnsaved(form, user),
    unsavedMessage: 'Your profile has changes that are not saved yet.',
    async save() {
      const reason = check()
      if (reason) {
        // The button may be far below what the player sees.
        showToast(reason)
        throw new Error(reason)
      }
      await saving.mutateAsync(form)
    },
  })

  const isFilled = form.userId !== ''
  return (
    <form onSubmit={save} className={shared.section}>
      <fieldset disabled={!isFilled} className={styles.fields}>
        <div className={styles.personal}>
          <Field label="Email">
            <FormInput
              value={isFilled ? user?.email || 'No email linked to this account' : ''}
              readOnly
              disabled
            />
          </Field>
          <TextField
            label="Display Name"
            value={form.displayName}
            required
            placeholder="Creator name"
            onChange={displayName => change({ displayName })}
          />
          <Field label="Handedness">
            <SelectField
              size="md"
              isSearchable={false}
              disabled={!isFilled}
              options={handednessOptions}
              value={form.handedness}
              onChange={handedness => change({ handedness })}
            />
          </Field>
          <TextField
            label="Height (cm)"
            hint="Used to measure your swing from the swing cameras."
            type="number"
            {...heightRange}
            step={1}
            placeholder="Not set"
            title="Your height in centimetres. Leave it empty to clear it."
            value={form.height}
            onChange={height => change({ height })}
          />
          <Field
            label="Handicap against"
            hint="A tee is rated separately for men and women, and the two differ by several strokes off the same markers. This picks which rating your handicap is calculated from — it does not limit the tees you can play."
            className={styles.wide}
          >
            <SelectField
              size="md"
              isSearchable={false}
              disabled={!isFilled}
              options={ratingGenderOptions}
              value={form.ratingGender}
              onChange={ratingGender => change({ ratingGender })}
            />
          </Field>
        </div>

        <section className={shared.section} aria-label="My Bag">
          <div>
            <h2 className={shared.row}>
              My Bag <span className={shared.note}>{countNoun(form.rows.length, 'club')}</span>
            </h2>
            <p className={shared.note}>
              Boost adds a percentage to measured ball speed, for foam balls or short bays. Global
              uses the boost set in-game on each machine; Custom sets it for that club. Ranked
              (Tournament) rounds and challenges ignore boosts. A Name, if you give one, shows in
              place of the club's standard name in the game and your stats.
            </p>
          </div>
          <BagRows
            rows={form.rows}
            disabled={!isFilled}
            onClub={(uid, club) => tryChange(changeClub(form.rows, uid, club), rows => ({ rows }))}
            onChange={(uid, part) =>
              setForm(before => ({
                ...before,
                rows: before.rows.map(row => (row.uid === uid ? { ...row, ...part } : row)),
                isEdited: true,
              }))
            }
            onRemove={uid => change({ rows: removeClub(form.rows, uid) })}
          />
          <div>
            <Button
              disabled={form.rows.length >= clubIds.length}
              onClick={() => tryChange(addClub(form.rows), rows => ({ rows }))}
            >
              {form.rows.length >= clubIds.length ? 'All clubs are in the bag' : 'Add club'}
            </Button>
          </div>
        </section>

        <ClubsOnTrial
          entries={form.offBag.filter(isOnTrial)}
          onPutInBag={entry => tryChange(putInBag(form, entry), bag => bag)}
          onRemove={({ id }) =>
            change({
              offBag: form.offBag.map(entry =>
                entry.id === id ? { ...entry, deletedAt: new Date().toISOString() } : entry,
              ),
            })
          }
        />
      </fieldset>

      {problem && (
        <p role="alert" className={shared.danger}>
          {problem}
        </p>
      )}
      {saving.isError && (
        <p role="alert" className={shared.danger}>
          {failureText(saving.error, 'Invalid profile settings')}
        </p>
      )}
      <div>
        <Button type="submit" variant="primary" disabled={!isFilled || saving.isPending}>
          {saving.isPending ? 'Saving...' : 'Save Profile'}
        </Button>
      </div>
    </form>
  )
}

type BagRowsProps = {
  rows: readonly BagRow[]
  disabled: boolean
  onClub: (uid: string, club: string) => void
  onChange: (uid: string, part: Partial<BagRow>) => void
  onRemove: (uid: string) => void
}

function BagRows({ rows, disabled, onClub, onChange, onRemove }: BagRowsProps) {
  const distances = useClubDistances()
  const taken = rows.map(({ club }) => club)
  return (
    <ul className={styles.bag}>
      {rows.map(row => (
        <BagRowEditor
          key={row.uid}
          row={row}
          taken={taken}
          disabled={disabled}
          distances={distances.data?.items}
          isLoadingDistances={!distances.isFetched}
          onClub={club => onClub(row.uid, club)}
          onChange={part => onChange(row.uid, part)}
          onRemove={() => onRemove(row.uid)}
        />
      ))}
    </ul>
  )
}

type ClubsOnTrialProps = {
  entries: readonly BagEntry[]
  onPutInBag: (entry: BagEntry) => void
  onRemove: (entry: BagEntry) => void
}

function ClubsOnTrial({ entries, onPutInBag, onRemove }: ClubsOnTrialProps) {
  if (entries.length === 0) return null
  return (
    <section className={shared.section}>
      <div>
        <h2>Clubs on trial</h2>
        <p className={shared.note}>
          Clubs you're testing, added from the range in the game. Their shots stay out of your bag's
          numbers. Put one in the bag to make it that club from now on; the club it replaces goes on
          trial. Changes are kept when you save.
        </p>
      </div>
      <ul aria-label="Clubs on trial" className={shared.panel}>
        {entries.toSorted(compareClubs).map(entry => {
          const label = bagEntryName(entry)
          const name = clubName(entry.club) ?? entry.club
          return (
            <li key={entry.id} className={shared.between}>
              <span>
                {label}
                <span className={styles.standardName}>{name}</span>
              </span>
              <span className={shared.row}>
                <Button
                  size="sm"
                  title={`Make ${label} your ${name}; the ${name} in your bag goes on trial`}
                  onClick={onFirstClick(() => onPutInBag(entry))}
                >
                  Put in bag
                </Button>
                <Button
                  size="sm"
                  variant="quiet"
                  title={`Stop trying ${label}; its shots are kept`}
                  onClick={onRemoveClick(() => onRemove(entry))}
                >
                  Remove
                </Button>
              </span>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
