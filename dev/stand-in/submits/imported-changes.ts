/** What came from a design of the editor project: its shapes, and the models that stood on it. */
import type { ImportedChange } from '../../../course/draft/changes/draft-change'
import type { Ring } from '../../../course/geometry/point'
import { customAssetTags } from '../../../course/sources/map/placed-objects'
import { datumConverter } from '../../../course/sources/trace/canvas-datum'
import type { AssetPlacement } from '../../../server/types/assets'
import type { Course } from '../world/course/course'
import { applyMapEdit } from './map-rows'

type JoinedShape = { kind: string; rings: Ring[] }

const mapSlots = { water: 'osmCtx.waterRings', building: 'osmCtx.houseRings' } as const

export const joinedId = ({ revision }: Course, index: number) => `joined-${revision}-${index}`

export function addJoinedShapes(course: Course, shapes: readonly unknown[]) {
  for (const [index, { kind, rings }] of (shapes as JoinedShape[]).entries()) {
    const id = joinedId(course, index)
    const [points = []] = rings
    if (!Object.hasOwn(mapSlots, kind)) {
      const whole = { role: 'whole', points } as const
      course.golf.push({ id, kind, origin: 'player', rings: [whole] })
      continue
    }
    const slot = mapSlots[kind as keyof typeof mapSlots]
    const $pts = { $pts: id }
    const value = kind === 'building' ? { points: $pts } : $pts
    const pointLists = [{ id, points }]
    applyMapEdit(course, { op: 'add', unitId: id, slot, value, pointLists, lonLat: true }, null)
  }
}

export function placeImportedAssets(
  course: Course,
  { placements }: Extract<ImportedChange, { op: 'customAssets' }>,
) {
  const { toLonLat } = datumConverter(course.frame, 'ground')
  for (const placed of placements as AssetPlacement[]) {
    const { instance: unitId, canvasX, canvasY } = placed
    const point = toLonLat([canvasX, canvasY])
    const value = { point, tags: customAssetTags({ ...placed, key: unitId }) }
    const edit = {
      op: 'add' as const,
      unitId,
      slot: 'osmCtx.landmarks' as const,
      value,
      pointLists: [],
    }
    applyMapEdit(course, { ...edit, lonLat: true }, null)
  }
}
