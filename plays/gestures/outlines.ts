/** What a player does to an outline by its handles, and to many at once. */
import type { LayoutFeature } from '../../course/layout/layout-document'
import { isClosed, isPair } from '../../ui/editor/bezier/bezier-controls'
import { seededControls } from '../../ui/editor/new-shape'
import type { Gesture, PickOne } from '../gesture'
import { hasNodes, ofShape } from './shapes'

const handleOf = ({ bezierControls = [] }: LayoutFeature, pick: PickOne) => {
  const handles = bezierControls.flatMap((pair, segmentIndex) =>
    isPair(pair)
      ? ([0, 1] as const).map(controlIndex => ({
          segmentIndex,
          controlIndex,
          at: pair[controlIndex],
        }))
      : [],
  )
  return pick(handles)
}

export const outlineGestures: Record<string, Gesture> = {
  'drag a handle': ofShape(hasNodes, (shape, pick) => {
    const handle = handleOf(shape, pick)
    if (!handle) return
    const { at, ...which } = handle
    const [dx, dy] = pick([
      [4, 2],
      [-3, 5],
    ])
    return {
      type: 'MOVE_BEZIER_CONTROL',
      featureId: shape.id,
      ...which,
      newPosition: [at[0] + dx, at[1] + dy],
      breakConstraint: pick([false, true]),
    }
  }),
  'take a handle in': ofShape(hasNodes, (shape, pick) => {
    const handle = handleOf(shape, pick)
    if (!handle) return
    const { segmentIndex, controlIndex } = handle
    return { type: 'RETRACT_HANDLE', featureId: shape.id, segmentIndex, controlIndex }
  }),
  'smooth or straighten': ofShape(hasNodes, (shape, pick) => {
    const edgeStyle = pick(['curved', 'straight'])
    const bezierControls = seededControls(shape.points, isClosed(shape), {
      edgeStyle,
      tension: 0.5,
    })
    return {
      type: 'UPDATE_FEATURES',
      featureIds: [shape.id],
      updates: { curveEnabled: true, curveMode: 'bezier', bezierControls },
    }
  }),
  /** As after "Select all", or a box drawn round some. */
  'change many': ({ editor }, pick) => {
    const stepId = pick(['golf', 'landcover', 'houses', 'roads'])
    const every = pick([1, 2, 5])
    const { sources } = editor.shapes().shapes
    editor.gesture(stepId, ({ features, lockedFeatureIds }) => {
      // Of a stream that runs through lakes, no stretch goes alone.
      const isFree = ({ id }: LayoutFeature) => !lockedFeatureIds.has(id) && !sources.get(id)?.piece
      const free = features.filter(isFree)
      const featureIds = free.flatMap(({ id }, index) => (index % every === 0 ? id : []))
      if (featureIds.length === 0) return []
      return [
        pick([
          { type: 'MOVE_FEATURES', featureIds, deltaX: 6, deltaY: -3 },
          { type: 'MOVE_FEATURES', featureIds, deltaX: 0.5, deltaY: 0 },
          { type: 'ROTATE_FEATURES', featureIds, angleDegrees: 5 },
          { type: 'SCALE_FEATURES', featureIds, scale: 1.05 },
          { type: 'DELETE_FEATURES', featureIds },
        ]),
      ]
    })
  },
}
