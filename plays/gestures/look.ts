import { lookChoicesFor } from '../../course/catalogs/look/course-look'
import type { Gesture } from '../gesture'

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

export const lookGestures: Record<string, Gesture> = {
  'change the look': ({ studio }, pick) => {
    const field = pick(lookFields)
    studio.mapEdits().setLook({ [field]: pick(lookChoicesFor(field)) ?? '' })
  },
  'change the trees': ({ studio }, pick) =>
    studio
      .mapEdits()
      .setLook({ treeMix: pick(['', 'mix:Tree_Red_Oak=1', 'mix:Tree_Loblolly_Pine=1']) }),
}
