/** What the swing cameras would have measured. */
import type { ServerClip } from '../../../../server/types/rounds'
import type { SwingMeasurement } from '../../../../server/types/swing-measurement'
import type { Dice } from '../../../course-rows/map-drawing'
import { bell } from './play-hole'

/** At address, at the top and at impact; then how much swings differ. */
const body: Record<string, [address: number, top: number, impact: number, spread: number]> = {
  pelvisTurn: [1, 43, -38, 2.6],
  thoraxTurn: [2, 89, -26, 3.2],
  shoulderTilt: [-9, 34, -28, 2],
  pelvisTilt: [-2, 9, -11, 1.3],
  spineAngle: [41, 39, 36, 1.6],
  spineChange: [0, -2, -5, 1.2],
  sideBend: [6, -4, 27, 1.8],
  pelvisSway: [0, -3.1, 9.4, 0.8],
  pelvisThrust: [0, 1.2, 4.6, 0.8],
  pelvisLift: [0, -1.4, 3.2, 0.6],
  shoulderSway: [0, -4.4, 2.1, 1],
  shoulderThrust: [0, 2.2, -3.4, 0.9],
  shoulderLift: [0, -2.1, 1.6, 0.7],
  headSway: [0, -3.6, -5.2, 0.9],
  headLift: [0, -2.2, -3.4, 0.8],
  leadArm: [171, 163, 175, 3],
  leadKneeFlex: [22, 31, 9, 2],
  wristHinge: [148, 92, 163, 3.5],
}
const sequence: Record<string, [peak: number, secondsBefore: number]> = {
  pelvis: [468, 0.091],
  thorax: [702, 0.064],
  leadArm: [968, 0.047],
  club: [2140, 0.004],
}
const sources = ['bothCameras', 'bothCameras', 'bothCameras', 'faceOn', 'downTheLine']

const tenth = (value: number) => Math.round(value * 10) / 10

/** `progress` runs from 0 to 1 over the season, in which her tempo settles. */
export function measureSwing(dice: Dice, shotId: string, progress: number): SwingMeasurement {
  const tempo = 3.32 - progress * 0.35 + bell(dice, 0.16 - progress * 0.06)
  const downswingSeconds = 0.262 + bell(dice, 0.011)
  const source = dice.pick(sources)
  const measured: Record<string, number | null> = {
    tempo: Math.round(tempo * 100) / 100,
    backswingSeconds: Math.round(tempo * downswingSeconds * 1000) / 1000,
    downswingSeconds: Math.round(downswingSeconds * 1000) / 1000,
    xFactorStretch: tenth(5.4 + bell(dice, 1.2)),
  }
  for (const [metric, [address, top, impact, spread]] of Object.entries(body)) {
    // From behind, nothing is seen of the way to the target.
    const isSeen = source !== 'downTheLine' || !/Sway|Turn/.test(metric)
    const turned = metric === 'pelvisTurn' || metric === 'thoraxTurn' ? progress * 3 : 0
    for (const [place, value] of [
      ['Address', address],
      ['Top', top + turned],
      ['Impact', impact],
    ] as const) {
      measured[metric + place] = isSeen ? tenth(value + bell(dice, spread)) : null
    }
  }
  for (const place of ['Address', 'Top', 'Impact']) {
    const [chest, hips] = [measured[`thoraxTurn${place}`], measured[`pelvisTurn${place}`]]
    measured[`xFactor${place}`] = typeof chest === 'number' ? tenth(chest - hips!) : null
  }
  for (const [part, [peak, before]] of Object.entries(sequence)) {
    measured[`${part}PeakDegreesPerSecond`] = Math.round(peak * (1 + bell(dice, 0.05)))
    measured[`${part}PeakSecondsBeforeImpact`] =
      Math.round(Math.max(0, before + bell(dice, 0.006)) * 1000) / 1000
  }
  return { shotId, source, ...measured }
}

const views = [
  ['Down the Line', 'dtl'],
  ['Side View', 'side'],
] as const

export type StoredClip = Omit<ServerClip, 'url' | 'trackUrl' | 'drawingUrl'> & { film: string }

export const clipsOf = (shotId: string): StoredClip[] =>
  views.map(([view, film]) => ({ id: `${shotId}-${film}`, shotId, view, film }))
