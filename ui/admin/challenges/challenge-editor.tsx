import { useEffect, useRef, useState } from 'react'
import { isSame } from '../../../course/basics/is-same'
import type { AdminChallenge } from '../../../server/types/challenges'
import { challengesApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { rebaseForm } from '../../frame/rebase-form'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { isSending } from '../../frame/use-single-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Card } from '../../kit/card'
import { Checkbox } from '../../kit/checkbox'
import { TextField } from '../../kit/text-field'
import { showToast } from '../../kit/toast'
import {
  challengeTypeLabel,
  ChallengeType as challengeTypes,
} from '../../play/game-settings/game-settings'
import { eventTierOptions } from '../competitions/competition-texts'
import admin from '../shared/admin.module.css'
import { ChoiceField } from '../shared/choice'
import { FailureLine } from '../shared/failure-line'
import { fieldsOf } from '../shared/fields-of'
import { useAskWhenHalfFilled } from '../shared/half-filled'
import { latestOf } from '../shared/latest-of'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import { withEdit } from '../shared/with-edit'
import { ChallengeCoursePicker } from './challenge-course-picker'
import {
  type ChallengeForm,
  type CourseChoice,
  challengeToForm,
  courseIdOf,
  draftChallengeRecord,
  missingInChallenge,
  newChallengeForm,
  publishedChallengeRecord,
} from './challenge-form'
import { staleAfterChallengeChange, useAdminChallenges, useCourseCard } from './challenge-queries'
import { RunConditionsForm } from './run-conditions-form'
import { StationsEditor } from './stations-editor'

const typeOptions = Object.values(challengeTypes).map(value => ({
  value,
  label: challengeTypeLabel(value),
}))
const tierOptions = [{ value: '', label: 'No points' }, ...eventTierOptions]

type Props = { challenge: AdminChallenge | undefined; onDone: () => void }
type Entered = ChallengeForm & { choice: CourseChoice | null }
type Edits = Partial<Entered>

const startOf = (challenge: AdminChallenge | undefined): Entered =>
  challenge
    ? {
        ...challengeToForm(challenge),
        choice: { kind: 'existing', courseId: challenge.courseId },
      }
    : { ...newChallengeForm(), choice: null }

/**
 * Adds a challenge as a draft, or edits one. It needs a `key` for each challenge. One that was
 * deleted meanwhile becomes a new draft, with all that was entered.
 */
export function ChallengeEditor({ challenge, onDone }: Props) {
  const [saveKey] = useState(['challenges', 'save', challenge?.id ?? 'new'])
  const [edits, setEdits] = useState(useUnfinishedWrite<Edits>(saveKey)?.variables ?? {})
  const [stored, setStored] = useState(challenge)
  if (challenge && challenge !== stored) setStored(challenge)
  const latest = useRef(edits)
  latest.current = edits
  const start = startOf(stored)
  const entered = { ...start, ...edits }
  const { choice, ...form } = entered
  const isPublished = challenge !== undefined && challenge.status !== 'draft'
  const courseId = isPublished ? null : courseIdOf(choice)
  const courseCard = useCourseCard(courseId)
  const card = courseCard.data

  const change = (part: Edits) => setEdits(last => ({ ...last, ...part }))
  const set = (part: Edits) => setEdits(last => withEdit(last, part, start))
  const field = fieldsOf(entered, set)
  // A station fits one course and one type only, so these three are saved as they stand here.
  const changePlay = (part: Edits) =>
    change({ choice, type: form.type, stations: form.stations, ...part })

  const challenges = useAdminChallenges()
  const save = useWrite({
    mutationKey: saveKey,
    toast: ['Challenge', challenge ? 'saved' : 'added'],
    write: async (edits: Edits) => {
      const now = challenge
        ? latestOf((await challengesApi.adminList()).challenges, challenge)
        : stored
      const { choice, ...form } = { ...startOf(now), ...edits }
      if (challenge && isPublished) {
        return challengesApi.adminUpdate(challenge.id, publishedChallengeRecord(form))
      }
      const record = draftChallengeRecord(form, courseIdOf(choice)!)
      return challenge
        ? challengesApi.adminUpdate(challenge.id, record)
        : challengesApi.adminCreate(record)
    },
    findMade: async edits =>
      challenge
        ? undefined
        : refetchAndFindNew(
            challenges,
            data => data.challenges,
            ({ name }) => name === { ...startOf(stored), ...edits }.name.trim(),
          ),
    stale: staleAfterChallengeChange,
    onSaved(sent) {
      if (challenge) return
      setStored(undefined)
      setEdits(now => rebaseForm(now, sent, {}))
    },
    onFresh(sent) {
      if (!challenge) showToast('Challenge added', 'success', { onlyOnce: true })
      // What was typed during a save has yet to be saved.
      if (latest.current === sent) onDone()
    },
  })
  const missing = missingInChallenge(form, choice, isPublished)
  const isHalfFilled = !isSame(entered, start)
  useAskWhenHalfFilled(isHalfFilled && !isSending(save, edits))
  const isOver = stored !== challenge && !isHalfFilled
  useEffect(() => {
    if (isOver) onDone()
  }, [isOver, onDone])

  return (
    <Card
      title={
        challenge
          ? `Edit ${challenge.name}${isPublished ? ' (published)' : ''}`
          : 'New challenge (draft)'
      }
      description={
        isPublished &&
        'Players may already have runs, so only the name, description, visibility, tier and close date can change. Copy it as a draft to change anything else.'
      }
    >
      <form
        className={admin.form}
        aria-label="Challenge"
        onSubmit={event => {
          event.preventDefault()
          if (!missing && !save.isPending) save.mutate(edits)
        }}
      >
        <div className={admin.fields}>
          <TextField
            label="Name"
            className={admin.double}
            placeholder="Pebble Beach 7th"
            {...field('name')}
          />
          <TextField label="Icon (emoji)" maxLength={16} {...field('icon')} />
          <ChoiceField
            label="Type"
            value={form.type}
            options={typeOptions}
            disabled={isPublished}
            onChange={type => changePlay({ type })}
          />
          <TextField label="Description" className={admin.wide} {...field('description')} />
          <ChoiceField
            label="Tier (winner's points)"
            value={form.tier ?? ''}
            options={tierOptions}
            onChange={tier => set({ tier: tier || null })}
          />
          <TextField label="Opens (UTC)" type="date" disabled={isPublished} {...field('opensOn')} />
          <TextField
            label="Closes (end of day, UTC)"
            type="date"
            disabled={form.never}
            {...field('closesOn')}
          />
        </div>
        <div className={admin.buttons}>
          <Checkbox
            label="Never closes"
            checked={form.never}
            onChange={event => set({ never: event.target.checked })}
          />
          <Checkbox
            label="Visible to players"
            checked={form.isPublic ?? true}
            onChange={event => set({ isPublic: event.target.checked })}
          />
        </div>

        {!isPublished && (
          <>
            <ChallengeCoursePicker
              choice={choice}
              cardTitle={card?.title}
              onPick={choice => changePlay({ choice })}
            />
            <RunConditionsForm form={form} isFacility={card?.kind === 'builtin'} set={set} />
            {card ? (
              <StationsEditor
                card={card}
                type={form.type}
                stations={form.stations}
                onChange={stations => changePlay({ stations })}
              />
            ) : courseId ? (
              <ReadState read={courseCard} failed="The course's card couldn't be loaded." />
            ) : (
              <p className={admin.muted}>Pick a course to add stations.</p>
            )}
          </>
        )}

        <div className={admin.buttons}>
          <Button
            type="submit"
            variant="primary"
            disabled={save.isPending || missing !== null}
            title={missing ?? undefined}
          >
            {challenge ? 'Save' : 'Add draft'}
          </Button>
          {stored && (
            <Button variant="quiet" onClick={onDone}>
              Cancel
            </Button>
          )}
          {missing && <span className={admin.muted}>{missing}.</span>}
          <FailureLine of={[save]} />
        </div>
      </form>
    </Card>
  )
}
