/** What a player does to the shapes of the map steps. */

import { drawChoicesOf } from '../../course/catalogs/surfaces/draw-targets'
import { groundTypeChoices } from '../../course/draft/shapes/ground-type-choices'
import { buildStepGroups } from '../../course/draft/steps/step-groups'
import { guideSteps, stepLayerKinds } from '../../course/draft/steps/studio-steps'
import { ringCentroid } from '../../course/geometry/canvas-geometry'
import type { Point } from '../../course/geometry/point'
import { splitSelfTouchingRing } from '../../course/geometry/self-touching-ring'
import type { LayoutFeature } from '../../course/layout/layout-document'
import { isPlacedObjectTags } from '../../course/sources/map/placed-objects'
import { isClosed } from '../../ui/editor/bezier/bezier-controls'
import { pointDistance } from '../../ui/editor/canvas/hit-tests'
import { initialDrawingSettings } from '../../ui/editor/drawing-settings'
import type { EditorAction } from '../../ui/editor/editor-state'
import { canMerge, mergedShape } from '../../ui/editor/merge/merge-shapes'
import { splitBlockReason, splitShape } from '../../ui/editor/merge/split-shape'
import { newShape } from '../../ui/editor/new-shape'
import { kindFieldReset } from '../../ui/editor/panels/kind-fields'
import { typeFields } from '../../ui/editor/panels/type-fields'
import { square } from '../../ui/editor/shapes.fixture'
import { newId } from '../../ui/studio/look/ground-setting-edits'
import { renameEdits } from '../../ui/studio/map/map-shape-list'
import { copyBlockReason } from '../../ui/studio/map/map-step-edits'
import type { Gesture, PickOne } from '../gesture'
import type { Player } from '../player'
import { keyOf } from '../shown-shapes'

const mapSteps = guideSteps.filter(({ id }) =>
  ['golf', 'landcover', 'houses', 'roads'].includes(id),
)
export const drawn = mapSteps.flatMap(step =>
  stepLayerKinds(step).flatMap(kind => drawChoicesOf(kind).map(choice => ({ step, ...choice }))),
)

export const hasNodes = ({ renderType }: LayoutFeature) => renderType !== 'point'
const isDrawnAnew = (shape: LayoutFeature) => copyBlockReason([shape]) === null
const middle = ({ points }: LayoutFeature) => ringCentroid(points)

const stepsOf = ({ editor }: Player) =>
  new Map(
    buildStepGroups(mapSteps, editor.shapes().shapes).flatMap(({ step, featureIds }) =>
      featureIds.map(id => [id, step]),
    ),
  )

/** Mostly one that was edited last: faults are where edits meet. */
export function pickShape(
  player: Player,
  pick: PickOne,
  isWanted: (shape: LayoutFeature) => boolean,
) {
  const { shapes } = player.editor.shapes()
  const steps = stepsOf(player)
  const isFree = ({ id }: LayoutFeature) => steps.has(id) && shapes.sources.get(id)?.editable
  const free = shapes.features.filter(shape => isFree(shape) && isWanted(shape))
  const latest = player.editor.latest()
  const near = free.filter(({ id }) => latest.has(id))
  const from = pick([near, near, free])
  const some = from.length > 0 ? from : free
  const surface = pick([...new Set(some.map(shape => shape.surface))])
  const shape = pick(some.filter(one => one.surface === surface))
  if (!shape) return
  player.editor.select(shape.id)
  return { shape, stepId: steps.get(shape.id)! }
}

type Act = (
  shape: LayoutFeature,
  pick: PickOne,
  features: readonly LayoutFeature[],
  player: Player,
) => EditorAction | false | null | undefined

/** A gesture of the editor about one shape. */
export const ofShape =
  (isWantedBy: (shape: LayoutFeature, player: Player) => boolean, act: Act): Gesture =>
  (player, pick) => {
    const { editor } = player
    const isWanted = (shape: LayoutFeature) => isWantedBy(shape, player)
    const isQuick = pick([false, false, false, false, true])
    const selected = isQuick ? editor.selected() : undefined
    const one = selected && isWanted(selected.shape) ? selected : pickShape(player, pick, isWanted)
    if (!one) return
    const isSelected = one === selected
    editor.gesture(
      one.stepId,
      ({ features }) => {
        const shape = features.find(({ id }) => id === one.shape.id)
        const action = shape && act(shape, pick, features, player)
        return action ? [action] : []
      },
      isSelected,
    )
  }

const typesFor = ({ editor }: Player, ...featureIds: string[]) =>
  groundTypeChoices(editor.shapes().shapes, featureIds) ?? []

const otherTypesFor = (player: Player, { id, surface }: LayoutFeature) =>
  typesFor(player, id).filter(choice => choice.surface !== surface)

const retyped = (shape: LayoutFeature, surface: string) => ({
  featureId: shape.id,
  updates: { surface, ...kindFieldReset(surface, shape) },
})

const anyShape = () => true

type Outline = { at: Point; size: number; edgeStyle: 'curved' | 'straight' }

export function drawShape(
  { editor }: Pick<Player, 'editor'>,
  { step, surface, renderType }: (typeof drawn)[number],
  { at: [x, y], size, edgeStyle }: Outline,
) {
  const outlines: Record<string, Point[]> = {
    point: [[x, y]],
    line: [
      [x, y],
      [x + size, y + 4],
      [x + size * 2, y - 6],
    ],
    polygon: square(size, [x, y]),
  }
  editor.gesture(step.id, ({ activeLayerId: layerId, features }) => {
    const settings = { ...initialDrawingSettings(surface), edgeStyle }
    const points = outlines[renderType]!
    const newFeature = newShape({ surface, renderType, points, layerId, features, settings })
    return [{ type: 'CLOSE_SHAPE', newFeature }]
  })
}

function draw(player: Player, pick: PickOne) {
  const kind = pick(drawn)!
  // Beside each other, over another shape, or in the open.
  const [left, top] = pick([
    [400, 540],
    [580, 580],
    [300, 860],
    [820, 820],
    [750, 400],
  ])
  const size = pick([15, 30, 8])
  const [x, y] = [left + 21 * pick([0, 1, 2, 3, 4, 5]), top + 23 * pick([0, 1, 2, 3, 4])]
  drawShape(player, kind, { at: [x, y], size, edgeStyle: pick(['curved', 'straight']) })
}

/** Two at once. */
function several(player: Player, pick: PickOne) {
  const hasChoice = ({ id }: LayoutFeature) => typesFor(player, id).length > 0
  const both = [pickShape(player, pick, hasChoice), pickShape(player, pick, hasChoice)]
  const featureIds = [...new Set(both.flatMap(one => one?.shape.id ?? []))]
  const choice = pick(typesFor(player, ...featureIds))
  if (featureIds.length < 2 || !choice) return
  const { surface } = choice
  player.editor.gesture('golf', ({ features }) => {
    const shapes = features.filter(({ id }) => featureIds.includes(id))
    const changed = shapes.filter(shape => shape.surface !== surface)
    return [
      pick([
        { type: 'DELETE_FEATURES', featureIds },
        { type: 'DUPLICATE_FEATURES', featureIds, offsetX: 61, offsetY: -43 },
        { type: 'MOVE_FEATURES', featureIds, deltaX: 9, deltaY: 5 },
        {
          type: 'UPDATE_FEATURES_BATCH',
          featureUpdates: changed.map(shape => retyped(shape, surface)),
        },
      ]),
    ]
  })
}

export const shapeGestures: Record<string, Gesture> = {
  draw,
  several,
  'move a shape': ofShape(
    // The measured widths of a stream stay where they are when one of its stretches is moved.
    ({ id, widthSamples }, { editor }) =>
      !widthSamples || !editor.shapes().shapes.sources.get(id)?.piece,
    ({ id }, pick) => {
      const [deltaX, deltaY] = pick([
        [12, 0],
        [0, 14],
        [-9, 7],
        [40, -35],
        [0.4, 0.3],
      ])
      return { type: 'MOVE_FEATURES', featureIds: [id], deltaX, deltaY }
    },
  ),
  'move a node': ofShape(hasNodes, ({ id, points }, pick) => {
    const pointIndex = pick([...points.keys()])!
    const [x, y] = points[pointIndex]!
    const [dx, dy] = pick([
      [3, 1],
      [-2, 2],
      [0.4, 0.3],
    ])
    return { type: 'MOVE_POINT', featureId: id, pointIndex, newPosition: [x + dx, y + dy] }
  }),
  'add a node': ofShape(hasNodes, ({ id, points }, pick) => {
    const at = pick([...points.keys()].slice(1))!
    const [[ax, ay], [bx, by]] = [points[at - 1]!, points[at]!]
    // Its shore is that of the nearer one.
    const point: Point = [ax * 0.6 + bx * 0.4, ay * 0.6 + by * 0.4]
    return { type: 'INSERT_POINT', featureId: id, pointIndex: at, point }
  }),
  'delete a node': ofShape(
    // A width of the course would pass to a node that the same draft has added. And a line of two nodes goes whole.
    shape => hasNodes(shape) && !shape.widthSamples && (isClosed(shape) || shape.points.length > 2),
    ({ id, points }, pick) => {
      const [pointIndex, preserveShape] = [pick([...points.keys()])!, pick([true, false])]
      return { type: 'DELETE_POINT', featureId: id, pointIndex, preserveShape }
    },
  ),
  'bend a node': ofShape(hasNodes, ({ id, points }, pick) => {
    const [pointIndex, nodeType] = [
      pick([...points.keys()])!,
      pick(['cusp', 'smooth', 'symmetric', 'auto']),
    ]
    return { type: 'SET_NODE_TYPE', featureId: id, pointIndex, nodeType }
  }),
  'change its type': ofShape(
    (shape, player) => otherTypesFor(player, shape).length > 0,
    (shape, pick, _, player) => {
      const choice = pick(otherTypesFor(player, shape))
      return (
        choice && {
          type: 'UPDATE_FEATURES_BATCH',
          featureUpdates: [retyped(shape, choice.surface)],
        }
      )
    },
  ),
  'change its kind': ofShape(
    ({ surface }) => typeFields.has(surface),
    ({ id, surface }, pick) => {
      const { options, updates } = typeFields.get(surface)!
      return { type: 'UPDATE_FEATURES', featureIds: [id], updates: updates(pick(options)!.value) }
    },
  ),
  'turn an object': ofShape(
    ({ osmTags }) => isPlacedObjectTags(osmTags),
    ({ id, osmTags }, pick) => {
      const tag = pick([{ yaw: '45' }, { yaw: '150' }, { scale: '1.5' }])
      return {
        type: 'UPDATE_FEATURES',
        featureIds: [id],
        updates: { osmTags: { ...osmTags, ...tag } },
      }
    },
  ),
  // It lies on what it was made of until it is dragged away. Edges that lie so close are fitted together.
  copy: ofShape(isDrawnAnew, ({ id }, pick) => {
    const [offsetX, offsetY] = pick([
      [70, 9],
      [0, -66],
      [-58, 30],
    ])
    return { type: 'DUPLICATE_FEATURES', featureIds: [id], offsetX, offsetY }
  }),
  split: ofShape(
    shape => isClosed(shape) && isDrawnAnew(shape) && shape.points.length > 3,
    (shape, pick, features) => {
      const { length } = shape.points
      const node = pick([...shape.points.keys()])!
      const nodes = [node, (node + Math.floor(length / 2)) % length]
      const splitFeatures =
        splitBlockReason([shape], nodes) === null && splitShape(shape, nodes, [...features])
      // Cut across the bridge of a merged shape, a part may run round a hole, which the course maps as an opening.
      const hasHole = ({ points }: LayoutFeature) => splitSelfTouchingRing(points).holes.length > 0
      if (!splitFeatures || splitFeatures.some(hasHole)) return
      return { type: 'SPLIT_FEATURE', featureId: shape.id, splitFeatures }
    },
  ),
  merge: (player, pick) => {
    const { features } = player.editor.shapes().shapes
    // Those far apart get a bridge, which crosses itself once its nodes are moved.
    const besideOf = (shape: LayoutFeature) =>
      features.find(
        one =>
          one.id !== shape.id &&
          canMerge([shape, one]) &&
          copyBlockReason([shape, one]) === null &&
          pointDistance(middle(one), middle(shape)) < 40,
      )
    return ofShape(
      shape => isClosed(shape) && besideOf(shape) !== undefined,
      (shape, _, now) => {
        const beside = now.find(({ id }) => id === besideOf(shape)?.id)
        const merged = beside && mergedShape([shape, beside], now.length)
        const featureIds = [shape.id, beside?.id ?? '']
        return merged && { type: 'MERGE_FEATURES', featureIds, mergedFeatures: [merged] }
      },
    )(player, pick)
  },
  'lay a band round it': ofShape(
    (shape, player) => isClosed(shape) && typesFor(player, shape.id).length > 0,
    (shape, pick, _, player) => ({
      type: 'EXTRUDE_FEATURES',
      featureIds: [shape.id],
      offsetMeters: 2,
      updates: retyped(shape, pick(typesFor(player, shape.id))!.surface).updates,
    }),
  ),
  'resize or turn': ofShape(
    // What leaves the surroundings is cut off, and what is known along a water stays at its place.
    shape =>
      hasNodes(shape) &&
      !/^(lake|river)$/.test(shape.surface) &&
      shape.points.every(point => pointDistance(point, shape.points[0]!) < 200),
    ({ id }, pick) => {
      const featureIds = [id]
      return pick([
        { type: 'SCALE_FEATURES_FROM_CENTER', featureIds, scale: 1.2 },
        { type: 'ROTATE_FEATURES', featureIds, angleDegrees: 30 },
        { type: 'SCALE_FEATURES', featureIds, scale: 0.8 },
        { type: 'OFFSET_FEATURES', featureIds, offsetMeters: 3 },
        { type: 'OFFSET_FEATURES', featureIds, offsetMeters: -1 },
      ])
    },
  ),
  delete: ofShape(anyShape, ({ id }, _, __, { editor }) => {
    const { sources } = editor.shapes().shapes
    const { piece, pointsId } = sources.get(id) ?? {}
    // A stream that runs through lakes is drawn in stretches, and none of them goes alone.
    const stretches = [...sources].flatMap(([one, source]) =>
      source.editable && source.pointsId === pointsId ? one : [],
    )
    return { type: 'DELETE_FEATURES', featureIds: piece ? stretches : [id] }
  }),
  rename: (player, pick) => {
    const { shapes, sources } = player.editor.shapes()
    // Not the road under a bridge, which goes along with that.
    const shown = new Set(player.shown().map(({ key }) => key))
    const one = pickShape(player, pick, shape => shown.has(keyOf(shapes, shape)))
    const name = pick(['Old oak', 'Église 7', 'A', ''])
    if (!one) return
    player.studio.mapEdits().apply(renameEdits(shapes, sources, one.shape.id, name, newId))
    return { key: keyOf(shapes, one.shape), facts: { name } }
  },
}
