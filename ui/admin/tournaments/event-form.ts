/** The form of a new event, with choices for single rounds. */
import type { DirectoryHit } from '../../../server/types/directory'
import type { EventRecord, EventTier, TournamentBranch } from '../../../server/types/tournaments'
import { nextMondayUtc, utcWeekWindow } from '../competitions/weeks'

/** Blank stands for the default of the event or the setup. */
export type RoundChoice = {
  roundNumber: number
  pinSelectionMode: string
  windDirection: string
  windSpeed: string
}

export type EventForm = {
  name: string
  branch: TournamentBranch
  tier: EventTier
  week: string
  roundCount: number
  venue: DirectoryHit | null
  /** Only rounds with a touched choice, the latest changed last. */
  choices: readonly RoundChoice[]
  /** Rounds played elsewhere, with the course once it is picked. */
  ownCourses: Readonly<Record<number, DirectoryHit | null>>
}

export const newEvent = (): EventForm => ({
  name: '',
  branch: 'tour',
  tier: 'standard',
  week: nextMondayUtc(),
  roundCount: 2,
  venue: null,
  choices: [],
  ownCourses: {},
})

/**
 * A par3 event always has one round, whatever roundCount holds. The count itself is left alone, so
 * a form set to 3 rounds reads 1 while the branch is par3 and 3 again after switching back.
 */
export const roundsOf = ({ branch, roundCount }: EventForm): number =>
  branch === 'par3' ? 1 : roundCount

export const roundNumbers = (form: EventForm): number[] =>
  Array.from({ length: roundsOf(form) }, (_, index) => index + 1)

export const choiceOf = ({ choices }: EventForm, roundNumber: number): RoundChoice =>
  choices.find(choice => choice.roundNumber === roundNumber) ?? {
    roundNumber,
    pinSelectionMode: '',
    windDirection: '',
    windSpeed: '',
  }

export function withChoice(
  form: EventForm,
  roundNumber: number,
  change: Partial<RoundChoice>,
): EventForm {
  // Taking the round's old entry out before appending the merged one keeps a single entry per
  // round and puts the latest change at the end. The merge reads the untouched form, so a wind
  // picked earlier survives a later change of pins.
  const others = form.choices.filter(choice => choice.roundNumber !== roundNumber)
  return { ...form, choices: [...others, { ...choiceOf(form, roundNumber), ...change }] }
}

/** `undefined` plays the round on the event's course again. */
export function withOwnCourse(
  form: EventForm,
  roundNumber: number,
  course: DirectoryHit | null | undefined,
): EventForm {
  // The key is removed altogether for undefined, because a key holding null has its own meaning:
  // the round is played elsewhere and its course is still to be picked.
  const { [roundNumber]: _, ...others } = form.ownCourses
  return {
    ...form,
    ownCourses: course === undefined ? others : { ...others, [roundNumber]: course },
  }
}

/** What keeps the event from being added. */
export function missingInEvent(form: EventForm): string | null {
  if (!form.name.trim()) return 'Give it a name first'
  if (!form.venue) return 'Pick a venue first'
  // Only rounds that currently count are checked, so a null left on round 4 doesn't block an event
  // cut to 2 rounds. Round numbers start at 1, so a found round is never falsy.
  const unpicked = roundNumbers(form).find(round => form.ownCourses[round] === null)
  return unpicked ? `Pick the course of round ${unpicked} first` : null
}

/**
 * Call it only when missingInEvent returns null, since the venue is read without a check.
 */
export function eventRecord(form: EventForm, seasonId: string): EventRecord {
  const numbers = roundNumbers(form)
  const touched = form.choices.map(({ roundNumber }) => roundNumber)
  // A round with its own course but no touched choice still needs a record, and a touched one must
  // not get two. With choices for rounds 3 and 1 and own courses for 1 and 2, touched is [3, 1],
  // moved is [2], and the record lists 3, 1, 2.
  const moved = numbers.filter(round => form.ownCourses[round] && !touched.includes(round))
  return {
    seasonId,
    branch: form.branch,
    tier: form.tier,
    name: form.name.trim(),
    roundCount: roundsOf(form),
    directoryCourseId: form.venue!.id,
    ...utcWeekWindow(form.week),
    rounds: [...touched.filter(round => numbers.includes(round)), ...moved].map(round => {
      const { pinSelectionMode, windDirection, windSpeed } = choiceOf(form, round)
      // Null or undefined here spreads to nothing, so the record names a course only for a round
      // that has its own.
      const course = form.ownCourses[round]
      return {
        roundNumber: round,
        pinSelectionMode: pinSelectionMode || null,
        windDirection: windDirection || null,
        windSpeed: windSpeed || null,
        ...(course && { directoryCourseId: course.id }),
      }
    }),
  }
}
