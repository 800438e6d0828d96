/** The player's rounds, range sessions and clips. */
import type { Round, RoundDetail, ServerClip } from '../../../server/types/rounds'
import { findPublished, recordsToPar } from '../built/published-courses'
import { parOf, playerCard } from '../courses/directory'
import type { RouteGroup, SignedInCall } from '../routing'
import { findRow, pageOf } from '../rows'
import type { State } from '../state'
import { findCourse } from '../world/course/course'
import type { StoredRound } from '../world/players/season'
import { asPlayedByNow, strokesOf, summaryOf } from './round-figures'

type Mine = { state: State; account: { id: string } }

/** Newest first. Of a round under way, only what has been played by now. */
export const roundsOf = ({ state, account }: Mine): StoredRound[] =>
  state.rounds
    .filter(({ ownerId }) => ownerId === account.id)
    .map(asPlayedByNow)
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt))

const findRound = (call: SignedInCall) => findRow(roundsOf(call), call.params.id, 'Round')

/** Where changes go: the round as it is kept. */
const storedRound = ({ state, account, params }: SignedInCall) =>
  findRow(
    state.rounds.filter(({ ownerId }) => ownerId === account.id),
    params.id,
    'Round',
  )

function detailOf(state: State, round: StoredRound): RoundDetail {
  const { ownerId: _, swings: __, clips: ___, builds: ____, shotTimes: _____, ...shown } = round
  const { differential, countsTowardIndex, handicapExclusion } = summaryOf(state, round)
  // A player's own course is asked for by itself.
  const card = round.courseKind === 'user' ? undefined : cardOf(state, round)
  return { round: shown, ...(card && { card }), differential, countsTowardIndex, handicapExclusion }
}

export const courseOf = (state: State, { courseKind, courseId }: Round) =>
  findCourse(
    state,
    courseKind === 'user' ? findPublished(state, courseId).directoryCourseId : courseId,
  )
const cardOf = (state: State, round: Round) => playerCard(courseOf(state, round))

const totalOf = ({ shots }: Round) => strokesOf(shots.filter(({ isMulligan }) => !isMulligan))

/** Why a round doesn't count for the records of its course. */
function refusalOf(round: Round): string | null {
  const { presetId, gameFormat, enableMulligans, abandoned, completedAt, shots } = round
  if (!completedAt) return 'not_completed'
  if (abandoned) return 'incomplete_holes'
  if (enableMulligans) return 'mulligan_used'
  if (shots.some(({ isMock }) => isMock)) return 'mock_shot'
  if (presetId !== 'tour') return 'preset_not_ranked'
  return gameFormat === 'individual' ? null : 'settings_mismatch'
}

export const roundRoutes: RouteGroup = {
  signedIn: {
    'GET /api/rounds': call => {
      const completed = call.query.get('completed')
      const found = roundsOf(call).filter(
        ({ completedAt, isPractice }) =>
          !isPractice && (completed === null || String(!!completedAt) === completed),
      )
      return pageOf(
        found.map(round => summaryOf(call.state, round)),
        call.query,
      )
    },
    'GET /api/rounds/:id': call => detailOf(call.state, findRound(call)),
    'DELETE /api/rounds/:id': call => {
      call.state.rounds.splice(call.state.rounds.indexOf(storedRound(call)), 1)
    },
    'GET /api/rounds/:id/record': call => {
      const round = findRound(call)
      const reason = refusalOf(round)
      if (reason) return { evaluation: { eligible: false, reason }, isCurrentBest: false }
      const strokes = totalOf(round)
      const toPar = strokes - parOf(courseOf(call.state, round))
      const [best] = roundsOf(call)
        .filter(other => other.courseId === round.courseId && !refusalOf(other))
        .reverse()
        .sort((a, b) => totalOf(a) - totalOf(b))
      const isCurrentBest = best!.id === round.id
      const rank = isCurrentBest ? recordsToPar.filter(other => other < toPar).length + 1 : null
      return {
        evaluation: { eligible: true, strokes, toPar, isCourseRecord: false, rank },
        isCurrentBest,
      }
    },
    'GET /api/rounds/:id/clips': (call): { clips: ServerClip[] } => {
      const film = (name: string) => `${call.address}/api/files/world/swing-${name}`
      return {
        clips: findRound(call).clips.map(({ film: name, ...clip }) => ({
          ...clip,
          url: film(`${name}.mp4`),
          trackUrl: film(`${name}.track`),
          drawingUrl: name === 'dtl' ? film(`${name}.drawing`) : null,
        })),
      }
    },
    'GET /api/rounds/:id/swing-metrics': call => ({ swingMetrics: findRound(call).swings }),
    'PATCH /api/rounds/:id/shots': call => {
      const { shotIds, ignored } = call.body as { shotIds: string[]; ignored: boolean }
      for (const shot of storedRound(call).shots)
        if (shotIds.includes(shot.id)) shot.ignored = ignored
    },
    'PATCH /api/rounds/:id/shots/:shot': call => {
      const { shots, builds } = storedRound(call)
      const shot = findRow(shots, call.params.shot, 'Shot')
      if (call.body.clubUsed !== shot.clubUsed) builds.delete(shot.id)
      return Object.assign(shot, call.body, { id: shot.id })
    },
    'DELETE /api/rounds/:id/shots/:shot': call => {
      const { shots, shotTimes } = storedRound(call)
      const index = shots.indexOf(findRow(shots, call.params.shot, 'Shot'))
      shots.splice(index, 1)
      shotTimes?.splice(index, 1)
    },
  },
}
