/** The form of a challenge: what it starts with, and what is sent of it. */
import type { AdminChallenge, ChallengeRecord } from '../../../server/types/challenges'
import type { DirectoryHit } from '../../../server/types/directory'
import { endOfDayUtc, nextMondayUtc, startOfDayUtc, utcWeekWindow } from '../competitions/weeks'
import { isNeverClosing } from './challenge-texts'

export type ChallengeForm = Omit<
  ChallengeRecord,
  'description' | 'icon' | 'opensAt' | 'closesAt' | 'courseId'
> & {
  description: string
  icon: string
  /** Days, in UTC. */
  opensOn: string
  closesOn: string
  never: boolean
}

export type CourseChoice =
  | { kind: 'existing'; courseId: string }
  | { kind: 'directory'; hit: DirectoryHit }
  | { kind: 'facility'; id: string; name: string }

export function courseIdOf(choice: CourseChoice | null): string | null {
  if (!choice) return null
  if (choice.kind === 'existing') return choice.courseId
  return choice.kind === 'directory' ? choice.hit.id : choice.id
}

const dayOf = (time: string) => time.slice(0, 10)
const sundayAfter = (monday: string) => dayOf(utcWeekWindow(monday).closesAt)

export function newChallengeForm(now = Date.now()): ChallengeForm {
  const opensOn = nextMondayUtc(now)
  return {
    name: '',
    description: '',
    type: 'closestToPin',
    icon: '',
    tier: 'standard',
    isPublic: true,
    verified: true,
    windDirection: 'north',
    windSpeed: 'noWind',
    temperature: 80,
    altitudeFeet: null,
    greenStimp: 10,
    greenFirmness: 'normal',
    fairwayFirmness: 'normal',
    lockClub: false,
    forcedClub: null,
    targetToleranceYards: 5,
    measureTotalDistance: false,
    fairwayWidthYards: null,
    greenWidthYards: null,
    greenDepthYards: null,
    stations: [],
    opensOn,
    closesOn: sundayAfter(opensOn),
    never: false,
  }
}

export function challengeToForm(challenge: AdminChallenge, now = Date.now()): ChallengeForm {
  const { opensAt, closesAt } = challenge
  const never = isNeverClosing(closesAt)
  return {
    name: challenge.name,
    description: challenge.description ?? '',
    type: challenge.type,
    icon: challenge.icon ?? '',
    tier: challenge.tier,
    isPublic: challenge.isPublic,
    verified: challenge.verified,
    windDirection: challenge.windDirection,
    windSpeed: challenge.windSpeed,
    temperature: challenge.temperature,
    altitudeFeet: challenge.altitudeFeet,
    greenStimp: challenge.greenStimp,
    greenFirmness: challenge.greenFirmness,
    fairwayFirmness: challenge.fairwayFirmness,
    lockClub: challenge.lockClub,
    forcedClub: challenge.forcedClub,
    targetToleranceYards: challenge.targetToleranceYards,
    measureTotalDistance: challenge.measureTotalDistance,
    fairwayWidthYards: challenge.fairwayWidthYards,
    greenWidthYards: challenge.greenWidthYards,
    greenDepthYards: challenge.greenDepthYards,
    stations: challenge.stations.map(({ stationNumber: _, ...station }) => station),
    opensOn: dayOf(opensAt),
    closesOn: never || !closesAt ? sundayAfter(nextMondayUtc(now)) : dayOf(closesAt),
    never,
  }
}

const closeOf = ({ never, closesOn }: ChallengeForm) => (never ? null : endOfDayUtc(closesOn))

const words = ({ name, description, icon }: ChallengeForm) => ({
  name: name.trim(),
  description: description || null,
  icon: icon || null,
})

/** Players may have runs already, so only these fields of a published challenge may change. */
export const publishedChallengeRecord = (form: ChallengeForm): Partial<ChallengeRecord> => ({
  ...words(form),
  tier: form.tier || null,
  isPublic: form.isPublic,
  verified: form.verified,
  closesAt: closeOf(form),
})

export function draftChallengeRecord(form: ChallengeForm, courseId: string): ChallengeRecord {
  const { opensOn, closesOn: _, never: __, ...fields } = form
  return {
    ...fields,
    ...words(form),
    tier: form.tier || null,
    forcedClub: form.lockClub ? (form.forcedClub ?? 'Driver') : null,
    opensAt: new Date(startOfDayUtc(opensOn)).toISOString(),
    closesAt: closeOf(form),
    courseId,
  }
}

/** What keeps the challenge from being saved. */
export function missingInChallenge(
  form: ChallengeForm,
  choice: CourseChoice | null,
  isPublished: boolean,
): string | null {
  if (!form.name.trim()) return 'Give it a name first'
  const { opensOn, closesOn, never } = form
  if (!never && closesOn && closesOn < opensOn) return 'It would close before it opens'
  if (isPublished) return null
  if (!choice) return 'Pick a course first'
  return form.stations.length === 0 ? 'Add a station first' : null
}
