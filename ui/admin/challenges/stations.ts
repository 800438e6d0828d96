/** How the stations of a challenge are made and changed. */
import type {
  ChallengeCourseCard,
  ChallengeStation,
  ChallengeType,
} from '../../../server/types/challenges'

type CardHole = ChallengeCourseCard['holes'][number]

const usualDistance = 150

const firstTee = (hole: CardHole | undefined) => hole?.tees[0]?.teeId ?? null

export function newStationDefaults(
  card: ChallengeCourseCard,
  type: ChallengeType,
): ChallengeStation {
  const hole = card.kind === 'directory' ? card.holes[0] : undefined
  return {
    attempts: type === 'longDrive' ? 5 : 3,
    holeNumber: hole?.number ?? null,
    teeId: firstTee(hole),
    pinDay: hole && type === 'closestToPin' ? 'sunday' : null,
    distanceYards: hole || type === 'longDrive' ? null : usualDistance,
    greenWidthYards: null,
    greenDepthYards: null,
    fairwayWidthYards: null,
    targetYards: type === 'distanceLadder' ? usualDistance : null,
  }
}

export const toRangeTarget = (station: ChallengeStation): ChallengeStation => ({
  ...station,
  holeNumber: null,
  teeId: null,
  pinDay: null,
  distanceYards: station.distanceYards ?? usualDistance,
})

export const toHole = (
  station: ChallengeStation,
  { holes: [first] }: ChallengeCourseCard,
): ChallengeStation => ({
  ...station,
  holeNumber: first?.number ?? 1,
  teeId: firstTee(first),
  distanceYards: null,
})

/** The tee stays when the other hole has it too. A station that comes from a range leaves its distance there. */
export function withHole(
  station: ChallengeStation,
  card: ChallengeCourseCard,
  holeNumber: number,
): ChallengeStation {
  const hole = card.holes.find(({ number }) => number === holeNumber)
  const hasTee = hole?.tees.some(({ teeId }) => teeId === station.teeId)
  const teeId = hasTee ? station.teeId : firstTee(hole)
  return { ...station, holeNumber, teeId, distanceYards: null }
}

export function movedStation<Station>(
  stations: readonly Station[],
  from: number,
  to: number,
): Station[] {
  const order = [...stations]
  order.splice(to, 0, ...order.splice(from, 1))
  return order
}
