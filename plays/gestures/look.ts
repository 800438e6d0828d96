import { lookChoicesFor } from '../../course/catalogs/look/course-look'
import type { Gesture, Outcome } from '../gesture'
import type { Player } from '../player'
import { anything } from '../shown'

export const lookFields = [
  'ground',
  'treePreset',
  'housePreset',
  'teeMarker',
  'surfaceDryness:fairway',
  'surfaceWarmth:green',
  'pinFlag:colorMode',
  'pinFlag:pattern',
] as const

/** An empty choice takes a value away. */
function choose({ studio }: Player, field: string, value: string): Outcome {
  // Back at what the draft has changed, it is as the course has it by now: another player's, maybe.
  const isBack = studio.draft().look.get(field)?.from === value
  studio.mapEdits().setLook({ [field]: value })
  return { key: 'the look', facts: { [field]: isBack ? anything : value } }
}

export const lookGestures: Record<string, Gesture> = {
  'change the look': (player, pick) => {
    const field = pick(lookFields)
    // Also right after a submit, when the page still knows the old one.
    const was = player.studio.course().doc.look.shown[field]
    return choose(player, field, pick([was, ...lookChoicesFor(field)]) ?? '')
  },
  'change the trees': (player, pick) =>
    choose(player, 'treeMix', pick(['', 'mix:Tree_Red_Oak=1', 'mix:Tree_Loblolly_Pine=1'])),
}
