/** Scores and handicaps, as the maker's server works them out. */
import type { RoundShot } from '../../../server/types/rounds'
import type { RoundSummary } from '../../../server/types/stats'
import type { State } from '../state'
import { parOfHole, publishedCourseId } from '../world/course/course'
import type { StoredRound } from '../world/players/season'

const mostCounted = 20
const bestOfThose = 8

/** Of a round under way, only its shots until now. */
export function asPlayedByNow(round: StoredRound): StoredRound {
  const { shotTimes, shots, swings, clips } = round
  if (!shotTimes) return round
  const now = Date.now()
  const last = shotTimes.at(-1)!
  const ids = new Set(shots.flatMap(({ id }, index) => (shotTimes[index]! <= now ? [id] : [])))
  const number = Math.max(1, ...shots.filter(({ id }) => ids.has(id)).map(shot => shot.holeNumber))
  return {
    ...round,
    completedAt: last <= now ? new Date(last).toISOString() : null,
    holes: round.holes.filter(({ holeNumber }) => holeNumber <= number),
    shots: shots.filter(({ id }) => ids.has(id)),
    swings: swings.filter(({ shotId }) => ids.has(shotId)),
    clips: clips.filter(({ shotId }) => ids.has(shotId)),
  }
}

/** Shots of each hole, in the order they were played. */
export function holesOf({ shots }: { shots: RoundShot[] }): Map<number, RoundShot[]> {
  const holes = new Map<number, RoundShot[]>()
  for (const shot of shots) {
    if (shot.isMulligan) continue
    const played = holes.get(shot.holeNumber)
    if (played) played.push(shot)
    else holes.set(shot.holeNumber, [shot])
  }
  return holes
}

export const strokesOf = (shots: RoundShot[]) =>
  shots.length + shots.filter(({ penaltyType }) => penaltyType).length

export const isHoled = (shots: RoundShot[]) =>
  shots.some(({ isAuto, distanceToPinAfter }) => isAuto || distanceToPinAfter === 0)

const courseIdOf = ({ courseId }: StoredRound, state: State) =>
  state.publishedCourses.find(({ id }) => id === courseId)?.directoryCourseId ?? courseId

/** Of the tee, for men or women as the player has chosen. */
function ratingOf(state: State, round: StoredRound) {
  const course = state.courses.find(({ id }) => id === courseIdOf(round, state))
  const tee = course?.tees.find(({ name }) => name === round.teeId)
  const player = state.accounts.find(({ id }) => id === round.ownerId)
  return player?.ratingGender === 'women' ? tee?.women : tee?.men
}

function exclusionOf(state: State, round: StoredRound): string | null {
  if (!round.completedAt) return 'inProgress'
  if (round.gameFormat === 'scramble') return 'format'
  if (round.shots.some(({ isMock }) => isMock)) return 'mockShot'
  if (round.courseId === publishedCourseId || !ratingOf(state, round)) return 'unratedTee'
  return holesOf(round).size < 9 ? 'tooFewHoles' : null
}

function differentialOf(state: State, round: StoredRound): number | null {
  if (exclusionOf(state, round)) return null
  const { rating, slope } = ratingOf(state, round)!
  const strokes = [...holesOf(round).values()].reduce((sum, shots) => sum + strokesOf(shots), 0)
  return Math.round(((strokes - rating) * 1130) / slope) / 10
}

/** The differentials that make the index: the best of the latest, by round. */
export function countedRounds(state: State, ownerId: string): Map<string, number> {
  const latest = state.rounds
    .filter(round => round.ownerId === ownerId && !round.isPractice)
    .map(asPlayedByNow)
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt))
    .flatMap(round => {
      const differential = differentialOf(state, round)
      return differential === null ? [] : [[round.id, differential] as const]
    })
    .slice(0, mostCounted)
  return new Map([...latest].sort(([, a], [, b]) => a - b).slice(0, bestOfThose))
}

export function parsOf(state: State, round: StoredRound) {
  const course = state.courses.find(({ id }) => id === courseIdOf(round, state))
  const pars = new Map(course?.holes.map(hole => [hole.number, parOfHole(course, hole)]))
  return (hole: number) => pars.get(hole) ?? 4
}

export function summaryOf(
  state: State,
  round: StoredRound,
  counted = countedRounds(state, round.ownerId),
): RoundSummary {
  const { id, startedAt, completedAt = null, abandoned, courseName } = round
  const holes = [...holesOf(round).values()]
  const parOf = parsOf(state, round)
  const isGreenHit = (shots: RoundShot[]) => {
    const par = parOf(shots[0]!.holeNumber)
    return shots.filter(({ isPutt, isAuto }) => !isPutt && !isAuto).length <= par - 2
  }
  const drives = holes.filter(shots => parOf(shots[0]!.holeNumber) > 3)
  const total = holes.reduce((sum, shots) => sum + strokesOf(shots), 0)
  return {
    id,
    startedAt,
    completedAt,
    abandoned,
    courseName,
    gameFormat: round.gameFormat ?? null,
    scoringType: round.scoringType ?? null,
    totalScore: total || null,
    holesPlayed: holes.length,
    girCount: holes.filter(shots => isHoled(shots) && isGreenHit(shots)).length,
    firCount: drives.filter(([drive]) => drive!.endSurface === 'fairway').length,
    totalPutts: holes.flat().filter(({ isPutt }) => isPutt).length,
    differential: differentialOf(state, round),
    handicapExclusion: exclusionOf(state, round),
    countsTowardIndex: counted.has(id),
  }
}
