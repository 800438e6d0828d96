/** The statistics that the server makes of a player's shots. */
import type { RoundShot } from '../../../server/types/rounds'
import type {
  ClubBuildStats,
  ClubShot,
  Handicap,
  RangeSessionSummary,
  StatsOverview,
  StrokesGained,
  SwingTrendRow,
  WedgeRow,
} from '../../../server/types/stats'
import { strokesGainedPerShot, strokesGainedTotals } from '../../../ui/player/round/strokes-gained'
import { clubCodeOf, clubCodes } from '../../../ui/player/shared/clubs'
import type { RouteGroup, SignedInCall } from '../routing'
import { pageOf } from '../rows'
import { clubs } from '../world/players/bag'
import type { StoredRound } from '../world/players/season'
import { countedRounds, holesOf, parsOf, summaryOf } from './round-figures'
import { roundsOf } from './rounds'

type Hit = { shot: RoundShot; round: StoredRound }

const tenth = (value: number) => Math.round(value * 10) / 10
const mean = (values: number[]) =>
  values.length === 0 ? null : tenth(values.reduce((sum, value) => sum + value, 0) / values.length)
function deviation(values: number[]): number | null {
  if (values.length < 2) return null
  const middle = values.reduce((sum, value) => sum + value, 0) / values.length
  const squares = values.reduce((sum, value) => sum + (value - middle) ** 2, 0)
  return tenth(Math.sqrt(squares / (values.length - 1)))
}
const given = (hits: Hit[], field: keyof RoundShot) =>
  hits.flatMap(({ shot }) => (typeof shot[field] === 'number' ? [shot[field]] : []))

const playedRounds = (call: SignedInCall) => roundsOf(call).filter(({ isPractice }) => !isPractice)
const finished = (call: SignedInCall) =>
  playedRounds(call).filter(({ completedAt, abandoned }) => completedAt && !abandoned)

/** Every ball that was struck, newest first. */
const hitsOf = (call: SignedInCall): Hit[] =>
  roundsOf(call).flatMap(round =>
    round.shots
      .filter(({ isPutt, isMulligan, isMock }) => !isPutt && !isMulligan && !isMock)
      .map(shot => ({ shot, round })),
  )

/** The entry of the player's bag that a ball was struck with. A club that is put back has its old numbers. */
function entryOf({ account }: SignedInCall, { shot, round }: Hit) {
  const inBag = account.bagEntries.find(
    ({ club, includesUntagged, deletedAt }) =>
      includesUntagged && !deletedAt && clubCodeOf(club) === shot.clubUsed,
  )
  const first = clubs.find(({ code }) => code === shot.clubUsed)
  return round.builds.get(shot.id) ?? inBag?.id ?? `bag-${first?.id}`
}

/** Without those of clubs on trial, which have numbers of their own. */
function bagHitsOf(call: SignedInCall): Hit[] {
  const trials = call.account.bagEntries.filter(({ role }) => role === 'trial').map(({ id }) => id)
  return hitsOf(call).filter(hit => !trials.includes(entryOf(call, hit)))
}

const isCounted = ({ shot }: Hit) =>
  !shot.ignored && (shot.swingLength === null || shot.swingLength === 'full')

const clubShot = ({ shot, round }: Hit): ClubShot => ({
  id: shot.id,
  roundId: round.id,
  isPractice: round.isPractice,
  courseName: round.courseName,
  createdAt: round.startedAt,
  clubUsed: shot.clubUsed!,
  startSurface: shot.startSurface,
  swingLength: shot.swingLength,
  ignored: shot.ignored,
  rawCarryYards: shot.rawCarryYards,
  rawOfflineYards: shot.rawOfflineYards,
  carryYards: shot.carryYards,
  totalYards: shot.totalYards,
  ballSpeed: shot.ballSpeed,
  totalSpin: shot.totalSpin,
  vla: shot.vla,
  hla: shot.hla,
})

function overviewOf(call: SignedInCall): StatsOverview {
  const summaries = finished(call).map(round => summaryOf(call.state, round, new Map()))
  const sum = (field: 'girCount' | 'firCount' | 'totalPutts' | 'holesPlayed') =>
    summaries.reduce((total, summary) => total + (summary[field] ?? 0), 0)
  const whole = summaries.filter(({ holesPlayed }) => holesPlayed === 18)
  const share = (part: number, all: number) => (all === 0 ? null : tenth((part / all) * 100))
  const drives = bagHitsOf(call).filter(
    ({ shot }) => shot.clubUsed === 'DR' && isCounted({ shot } as Hit),
  )
  return {
    scoringAverage: mean(whole.map(({ totalScore }) => totalScore!)),
    roundsPlayed: summaries.length,
    girPercentage: share(sum('girCount'), sum('holesPlayed')),
    // Fourteen holes of eighteen have a fairway.
    firPercentage: share(sum('firCount'), (sum('holesPlayed') * 14) / 18),
    averagePutts: mean(whole.map(({ totalPutts }) => totalPutts!)),
    averageDrivingDistance: mean(given(drives, 'totalYards')),
  }
}

function strokesGainedOf(call: SignedInCall): StrokesGained {
  const rounds = finished(call).slice(0, 20)
  const roundCount = rounds.length
  if (roundCount === 0) {
    const none = { offTee: null, approach: null, aroundGreen: null, putting: null, total: null }
    return { roundCount, ...none }
  }
  const ratings = rounds.flatMap(round => {
    const parOf = parsOf(call.state, round)
    return [...holesOf(round)].flatMap(([number, shots]) => [
      ...strokesGainedPerShot(shots, parOf(number)),
    ])
  })
  const { offTee, approach, aroundGreen, putting, total } = strokesGainedTotals(new Map(ratings))
  const average = (sum: number) => Math.round((sum / roundCount) * 100) / 100
  return {
    roundCount,
    offTee: average(offTee),
    approach: average(approach),
    aroundGreen: average(aroundGreen),
    putting: average(putting),
    total: average(total),
  }
}

function handicapOf({ state, account }: SignedInCall): Handicap {
  const counted = [...countedRounds(state, account.id).values()]
  const holesToEstablish = 54 - counted.length * 18
  if (holesToEstablish > 0) {
    return { handicapIndex: null, lowHandicapIndex: null, holesToEstablish }
  }
  const index = mean(counted)!
  return { handicapIndex: index, lowHandicapIndex: tenth(index - 0.6), holesToEstablish: 0 }
}

const byClub = (hits: Hit[]) =>
  clubCodes.flatMap(code => {
    const own = hits.filter(({ shot }) => shot.clubUsed === code)
    return own.length > 0 ? [{ code, own }] : []
  })

const isWedge = /^(.W|WD\d+)$/

function wedgeRows(call: SignedInCall): WedgeRow[] {
  const tagged = bagHitsOf(call).filter(
    ({ shot, round }) =>
      round.isPractice && shot.swingLength && !shot.ignored && isWedge.test(shot.clubUsed ?? ''),
  )
  return byClub(tagged).map(({ code, own }) => ({
    club: code,
    cells: (['quarter', 'half', 'threeQuarter', 'full'] as const).flatMap(swingLength => {
      const carries = given(
        own.filter(({ shot }) => shot.swingLength === swingLength),
        'rawCarryYards',
      )
      if (carries.length === 0) return []
      const carryYards = Math.round(mean(carries)!)
      return {
        swingLength,
        carryYards,
        shots: carries.length,
        carrySpreadYards: deviation(carries),
      }
    }),
  }))
}

function clubBuildOf(call: SignedInCall): ClubBuildStats {
  const own = hitsOf(call).filter(hit => entryOf(call, hit) === call.params.entry)
  const counted = own.filter(isCounted)
  return {
    shots: own.map(clubShot),
    distance: {
      shotCount: counted.length,
      averageRawCarry: mean(given(counted, 'rawCarryYards')),
      averageTotalYards: mean(given(counted, 'totalYards')),
      averageBallSpeed: mean(given(counted, 'ballSpeed')),
      averageTotalSpin: mean(given(counted, 'totalSpin')),
      averageLaunchAngle: mean(given(counted, 'vla')),
    },
    dispersion: {
      stdCarryYards: deviation(given(counted, 'rawCarryYards')),
      stdOfflineYards: deviation(given(counted, 'rawOfflineYards')),
    },
  }
}

function swingTrend(call: SignedInCall): SwingTrendRow[] {
  return roundsOf(call).flatMap(round => {
    const shots = new Map(round.shots.map((shot, index) => [shot.id, { shot, index }]))
    const measured = round.swings.flatMap(swing => {
      const hit = shots.get(swing.shotId)
      if (!hit) return []
      return {
        id: `${swing.shotId}-swing`,
        roundId: round.id,
        shotAt: new Date(Date.parse(round.startedAt) + hit.index * 35_000).toISOString(),
        clubUsed: hit.shot.clubUsed,
        courseName: round.courseName,
        isPractice: round.isPractice,
        tempo: swing.tempo ?? null,
        pelvisTurnTop: swing.pelvisTurnTop ?? null,
        thoraxTurnTop: swing.thoraxTurnTop ?? null,
        xFactorTop: swing.xFactorTop ?? null,
      }
    })
    return measured.reverse()
  })
}

const sessionSummary = (round: StoredRound): RangeSessionSummary => ({
  id: round.id,
  startedAt: round.startedAt,
  completedAt: round.completedAt ?? null,
  courseName: round.courseName,
  shotCount: round.shots.length,
  clubsUsed: byClub(round.shots.map(shot => ({ shot, round }))).map(({ code }) =>
    // As golfers write them: 3W and 50°, not W3 and WD50.
    code.replace(/^WD(.+)/, '$1°').replace(/^(\D)(\d)$/, '$2$1'),
  ),
})

export const statsRoutes: RouteGroup = {
  signedIn: {
    'GET /api/stats/overview': overviewOf,
    'GET /api/stats/strokes-gained': strokesGainedOf,
    'GET /api/stats/handicap': handicapOf,
    'GET /api/stats/rounds-summary': call => {
      const counted = countedRounds(call.state, call.account.id)
      const { items, total } = pageOf(playedRounds(call), call.query)
      return { items: items.map(round => summaryOf(call.state, round, counted)), total }
    },
    'GET /api/stats/club-distances': call => ({
      items: byClub(bagHitsOf(call).filter(isCounted)).map(({ code, own }) => ({
        club: code,
        averageRawCarry: Math.round(mean(given(own, 'rawCarryYards'))!),
        averageBallSpeed: mean(given(own, 'ballSpeed')),
        shotCount: own.length,
      })),
    }),
    'GET /api/stats/wedge-matrix': call => ({ rows: wedgeRows(call) }),
    'GET /api/stats/driving-range-sessions': call =>
      pageOf(
        roundsOf(call)
          .filter(({ isPractice }) => isPractice)
          .map(sessionSummary),
        call.query,
      ),
    'GET /api/stats/club-shots': call => ({
      items: bagHitsOf(call)
        .filter(({ shot }) => shot.clubUsed === call.query.get('club'))
        .map(clubShot),
    }),
    'GET /api/stats/club-builds/:entry': clubBuildOf,
    'GET /api/stats/swing-metrics': call => ({
      items: pageOf(swingTrend(call), call.query).items,
    }),
  },
}
