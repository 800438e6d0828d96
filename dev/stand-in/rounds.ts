/** The player's rounds and the statistics made of them. */

import { playerCard } from './directory'
import type { RouteGroup } from './routing'
import { findRow, pageOf } from './rows'
import type { Row, State } from './state'
import { type Course, findCourse } from './world/course/course'

export type Round = Row & {
  ownerId: string
  courseId: string
  courseName: string
  startedAt: string
  completedAt: string | null
  isPracticeFacility: boolean
  shots: Shot[]
}

type Shot = Row & { clubUsed: string; holeNumber: number; isPutt: boolean; ignored: boolean }

export const seedRounds = (course: Course): Round[] => [
  newRound(course, 1, '2026-06-06T09:00:00.000Z', '2026-06-06T09:50:00.000Z'),
  newRound(course, 2, '2026-06-13T09:00:00.000Z', '2026-06-13T09:55:00.000Z'),
  newRound(course, 3, '2026-06-20T09:00:00.000Z', null),
  {
    ...newRound(course, 4, '2026-06-21T18:00:00.000Z', '2026-06-21T18:30:00.000Z'),
    isPracticeFacility: true,
    isPractice: true,
    courseName: 'Driving range',
  },
]

function newRound(
  course: Course,
  number: number,
  startedAt: string,
  completedAt: string | null,
): Round {
  const holes = completedAt ? course.holes : course.holes.slice(0, 1)
  return {
    id: `round-${number}`,
    ownerId: 'player-1',
    courseKind: 'directory',
    courseId: course.id,
    courseVersionId: null,
    courseName: course.name,
    teeId: 'White',
    startedAt,
    completedAt,
    isPractice: false,
    isPracticeFacility: false,
    abandoned: false,
    gameFormat: 'strokePlay',
    scoringType: 'gross',
    greenStimp: 10,
    holes: holes.map(({ layout }) => ({
      id: `round-${number}-hole-${layout.holeNumber}`,
      holeNumber: layout.holeNumber,
      pinX: layout.pins[0]!.x * 100,
      pinY: layout.pins[0]!.y * 100,
    })),
    shots: holes.flatMap(hole =>
      Array.from({ length: hole.par }, (_, index) => playShot(hole, index, `round-${number}`)),
    ),
  }
}

/** Every hole is played in par, with two putts. */
function playShot(
  { number, par, yardages, layout }: Course['holes'][number],
  index: number,
  id: string,
): Shot {
  const yards = yardages.White!
  const firstPutt = par - 2
  const isPutt = index >= firstPutt
  const full = yards / firstPutt
  const leftBefore = (shot: number) => {
    if (shot === par) return 0
    return shot < firstPutt ? yards - shot * full : shot === firstPutt ? 10 : 1
  }
  const [left, after] = [leftBefore(index), leftBefore(index + 1)]
  const carry = isPutt ? 0 : full * 0.93
  // The game counts in centimetres.
  const along = (yardsToPin: number) => {
    const share = 1 - yardsToPin / yards
    const [tee, pin] = [layout.teeBoxes[0]!, layout.pins[0]!]
    return [(tee.x + (pin.x - tee.x) * share) * 100, (tee.y + (pin.y - tee.y) * share) * 100]
  }
  const [startX, startY] = along(left)
  const [endX, endY] = along(after)
  return {
    id: `${id}-shot-${number}-${index + 1}`,
    holeNumber: number,
    shotNumber: index + 1,
    isMulligan: false,
    isAuto: false,
    isPutt,
    isMock: false,
    ignored: false,
    penaltyType: null,
    clubUsed: isPutt ? 'putter' : full > 180 ? 'driver' : '7i',
    swingLength: isPutt ? null : 'full',
    startSurface: index === 0 ? 'tee' : isPutt ? 'green' : 'fairway',
    endSurface: index >= firstPutt - 1 ? 'green' : 'fairway',
    distanceToPin: left,
    distanceToPinAfter: after,
    carryYards: carry,
    totalYards: left - after,
    rawCarryYards: carry,
    rawOfflineYards: index - 1,
    offlineYards: index - 1,
    ballSpeed: isPutt ? 6 : 120,
    vla: isPutt ? 0 : 14,
    hla: 0.5,
    totalSpin: isPutt ? 0 : 4200,
    startX,
    startY,
    endX,
    endY,
  }
}

type Mine = { state: State; account: { id: string } }

const mine = ({ state, account }: Mine) =>
  state.rounds.filter(({ ownerId }) => ownerId === account.id)

const findRound = (call: Mine & { params: Record<string, string> }) =>
  findRow(mine(call), call.params.id, 'Round')

function summary(round: Round) {
  const { id, startedAt, completedAt, abandoned, courseName, gameFormat, scoringType } = round
  const isDone = completedAt !== null
  return {
    id,
    startedAt,
    completedAt,
    abandoned,
    courseName,
    gameFormat,
    scoringType,
    totalScore: round.shots.length,
    holesPlayed: new Set(round.shots.map(({ holeNumber }) => holeNumber)).size,
    girCount: isDone ? 3 : 1,
    firCount: isDone ? 2 : 1,
    totalPutts: round.shots.filter(({ isPutt }) => isPutt).length,
    differential: isDone ? 8.4 : null,
    handicapExclusion: isDone ? null : 'inProgress',
    countsTowardIndex: isDone,
  }
}

const played = (call: Mine) =>
  mine(call)
    .filter(({ isPracticeFacility }) => !isPracticeFacility)
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt))

const shotsByClub = (call: Mine) => {
  const clubs = new Map<string, (Shot & { round: Round })[]>()
  for (const round of mine(call)) {
    for (const shot of round.shots) {
      if (shot.isPutt || shot.ignored) continue
      clubs.set(shot.clubUsed, [...(clubs.get(shot.clubUsed) ?? []), { ...shot, round }])
    }
  }
  return clubs
}

const average = (shots: Shot[], field: string) =>
  shots.length === 0
    ? null
    : shots.reduce((sum, shot) => sum + Number(shot[field]), 0) / shots.length

const clubShot = ({ round, ...shot }: Shot & { round: Round }) => ({
  ...shot,
  roundId: round.id,
  isPractice: round.isPracticeFacility,
  courseName: round.courseName,
  createdAt: round.startedAt,
})

export const roundRoutes: RouteGroup = {
  signedIn: {
    'GET /api/rounds': call => {
      const completed = call.query.get('completed')
      const found = played(call).filter(
        ({ completedAt }) => completed === null || String(completedAt !== null) === completed,
      )
      return pageOf(found.map(summary), call.query)
    },
    'GET /api/rounds/:id': call => {
      const { ownerId: _, ...round } = findRound(call)
      const { differential, countsTowardIndex, handicapExclusion } = summary(findRound(call))
      const card = playerCard(findCourse(call.state, round.courseId as string))
      return { round, card, differential, countsTowardIndex, handicapExclusion }
    },
    'DELETE /api/rounds/:id': call => {
      call.state.rounds.splice(call.state.rounds.indexOf(findRound(call)), 1)
    },
    'GET /api/rounds/:id/record': call => {
      findRound(call)
      return { evaluation: { eligible: false, reason: 'preset' }, isCurrentBest: false }
    },
    'GET /api/rounds/:id/clips': call => ({ clips: findRound(call) && [] }),
    'GET /api/rounds/:id/swing-metrics': call => ({ swingMetrics: findRound(call) && [] }),
    'PATCH /api/rounds/:id/shots': call => {
      const { shotIds, ignored } = call.body as { shotIds: string[]; ignored: boolean }
      for (const shot of findRound(call).shots)
        if (shotIds.includes(shot.id)) shot.ignored = ignored
    },
    'PATCH /api/rounds/:id/shots/:shot': call => {
      const shot = findRow(findRound(call).shots, call.params.shot, 'Shot')
      return Object.assign(shot, call.body, { id: shot.id })
    },
    'DELETE /api/rounds/:id/shots/:shot': call => {
      const { shots } = findRound(call)
      shots.splice(shots.indexOf(findRow(shots, call.params.shot, 'Shot')), 1)
    },

    'GET /api/stats/overview': call => {
      const rounds = played(call).filter(({ completedAt }) => completedAt)
      const isEmpty = rounds.length === 0
      return {
        scoringAverage: isEmpty
          ? null
          : rounds.reduce((sum, { shots }) => sum + shots.length, 0) / rounds.length,
        roundsPlayed: rounds.length,
        girPercentage: isEmpty ? null : 100,
        firPercentage: isEmpty ? null : 66.7,
        averagePutts: isEmpty ? null : 6,
        averageDrivingDistance: average(shotsByClub(call).get('driver') ?? [], 'totalYards'),
      }
    },
    'GET /api/stats/strokes-gained': call => {
      const roundCount = played(call).filter(({ completedAt }) => completedAt).length
      if (roundCount === 0) {
        const none = { offTee: null, approach: null, aroundGreen: null, putting: null, total: null }
        return { roundCount, ...none }
      }
      return { roundCount, offTee: -0.4, approach: 0.3, aroundGreen: 0, putting: -0.2, total: -0.3 }
    },
    'GET /api/stats/handicap': call =>
      played(call).length === 0
        ? { handicapIndex: null, lowHandicapIndex: null, holesToEstablish: 54 }
        : { handicapIndex: 8.4, lowHandicapIndex: 7.9, holesToEstablish: 0 },
    'GET /api/stats/rounds-summary': call => pageOf(played(call).map(summary), call.query),
    'GET /api/stats/club-distances': call => ({
      items: [...shotsByClub(call)].map(([club, shots]) => ({
        club,
        averageRawCarry: average(shots, 'rawCarryYards'),
        averageBallSpeed: average(shots, 'ballSpeed'),
        shotCount: shots.length,
      })),
    }),
    'GET /api/stats/wedge-matrix': () => ({ rows: [] }),
    'GET /api/stats/driving-range-sessions': call =>
      pageOf(
        mine(call)
          .filter(({ isPracticeFacility }) => isPracticeFacility)
          .map(({ id, startedAt, completedAt, courseName, shots }) => ({
            id,
            startedAt,
            completedAt,
            courseName,
            shotCount: shots.length,
            clubsUsed: [...new Set(shots.map(({ clubUsed }) => clubUsed))],
          })),
        call.query,
      ),
    'GET /api/stats/club-shots': call => ({
      items: (shotsByClub(call).get(call.query.get('club') ?? '') ?? []).map(clubShot),
    }),
    'GET /api/stats/club-builds/:entry': call => {
      const entry = (call.account.bagEntries as Row[]).find(({ id }) => id === call.params.entry)
      const shots = shotsByClub(call).get(String(entry?.club)) ?? []
      return {
        shots: shots.map(clubShot),
        distance: {
          shotCount: shots.length,
          averageRawCarry: average(shots, 'rawCarryYards'),
          averageTotalYards: average(shots, 'totalYards'),
          averageBallSpeed: average(shots, 'ballSpeed'),
          averageTotalSpin: average(shots, 'totalSpin'),
          averageLaunchAngle: average(shots, 'vla'),
        },
        dispersion: { stdCarryYards: null, stdOfflineYards: null },
      }
    },
    'GET /api/stats/swing-metrics': () => ({ items: [] }),
  },
}
