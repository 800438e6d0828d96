/** What the shots of a hole and of a round add up to. */
import type { RoundHole, RoundShot } from '../../../server/types/rounds'
import { sumOf } from '../shared/averages'
import { groupBy } from '../shared/group-by'
import { type StrokesGainedByShot, strokesGainedPerShot } from './strokes-gained'

export type HoleFigures = {
  strokes: number
  putts: number
  penalties: number
  isComplete: boolean
  isGreenHit: boolean
  /** Null where no drive was meant for a fairway. */
  isFairwayHit: boolean | null
}

/** Nothing for a hole on which no shot counts yet. */
export function holeFigures(shots: readonly RoundShot[], par: number): HoleFigures | null {
  const regular = shots.filter(({ isMulligan }) => !isMulligan)
  if (regular.length === 0) return null
  const played = regular.filter(({ isAuto }) => !isAuto)
  const penalties = regular.filter(({ penaltyType }) => penaltyType).length
  const [drive] = played
  return {
    strokes: regular.length + penalties,
    putts: regular.filter(({ isPutt }) => isPutt).length,
    penalties,
    isComplete: regular.some(
      ({ isAuto, distanceToPinAfter }) => isAuto || distanceToPinAfter === 0,
    ),
    isGreenHit: played.filter(({ isPutt }) => !isPutt).length <= par - 2,
    isFairwayHit: par >= 4 && drive?.shotNumber === 1 ? drive.endSurface === 'fairway' : null,
  }
}

/** In playing order; a mulligan comes before the shot that replaced it. */
export function shotsByHole(shots: readonly RoundShot[]): Map<number, RoundShot[]> {
  const holes = groupBy(shots, ({ holeNumber }) => holeNumber)
  for (const played of holes.values()) {
    played.sort(
      (a, b) => a.shotNumber - b.shotNumber || Number(b.isMulligan) - Number(a.isMulligan),
    )
  }
  return holes
}

export type PlayedHole = {
  hole: RoundHole
  par: number
  /** In playing order, mulligans included. */
  shots: RoundShot[]
  figures: HoleFigures | null
  strokesGained: StrokesGainedByShot
}

export function playedHole(hole: RoundHole, par: number, shots: RoundShot[]): PlayedHole {
  return {
    hole,
    par,
    shots,
    figures: holeFigures(shots, par),
    strokesGained: strokesGainedPerShot(shots, par),
  }
}

export function roundFigures(holes: readonly PlayedHole[]) {
  const played = holes.flatMap(({ hole, par, figures }) =>
    figures ? [{ number: hole.holeNumber, par, ...figures }] : [],
  )
  const complete = played.filter(({ isComplete }) => isComplete)
  const strokesOf = (those: { strokes: number }[]) => sumOf(those.map(({ strokes }) => strokes))
  return {
    strokes: strokesOf(played),
    putts: sumOf(played.map(({ putts }) => putts)),
    toPar:
      complete.length === 0 ? null : strokesOf(complete) - sumOf(complete.map(({ par }) => par)),
    front: strokesOf(complete.filter(({ number }) => number <= 9)),
    back: strokesOf(complete.filter(({ number }) => number >= 10)),
    greensHit: complete.filter(({ isGreenHit }) => isGreenHit).length,
    holesComplete: complete.length,
  }
}
