/*
 * Moves, copies, scales, turns and offsets whole shapes. The handlers check their numbers first,
 * then find a centre or a move, and apply it to the chosen shapes through `changeShapes`; copies
 * and extruded bands are appended and entered in the layers instead. Moving and turning take
 * companions along, while scaling and offsetting touch just the shapes that were named. Input that
 * can't be used gives back the same state.
 */
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { moveNode } from '../bezier/edit-nodes'
import type { SplineEditorState } from '../editor-state'
import { ShapeNames } from '../next-shape-name'
import {
  centreOfShapes,
  duplicateShape,
  extrudeShape,
  movedBy,
  offsetFeature,
  placeShape,
  scaledAbout,
  turnedShape,
} from '../shape-transforms'
import {
  changeShapes,
  idsByLayer,
  type ReducerTable,
  selectedIds,
  selectionOf,
  stepOfDrag,
  withCompanions,
  withShapes,
} from './reducer-parts'

/**
 * Gives the shapes in document order, not in the order of the ids. Unknown ids are skipped, and an
 * id given twice counts once.
 */
function shapesOf({ features }: SplineEditorState, ids: readonly string[]): LayoutFeature[] {
  const wanted = new Set(ids)
  return features.filter(({ id }) => wanted.has(id))
}

/**
 * Refuses zero and negative scales as well as NaN and infinity, which would spoil the coordinates.
 */
const isScale = (scale: number) => Number.isFinite(scale) && scale > 0
/**
 * Negative distances pass; only zero, NaN and infinity are refused.
 */
const isDistance = (metres: number) => Number.isFinite(metres) && metres !== 0

/** The given centre, else that of the shapes together. */
function groupCentre(
  state: SplineEditorState,
  {
    featureIds,
    centerX,
    centerY,
  }: { featureIds: readonly string[]; centerX?: number; centerY?: number },
) {
  const shapes = shapesOf(state, featureIds)
  const centre = centreOfShapes(shapes)
  // Without shapes there is nothing to transform, even if the caller gave a centre. A given centre
  // counts only when both coordinates are there.
  if (!centre) return undefined
  return centerX !== undefined && centerY !== undefined ? ([centerX, centerY] as const) : centre
}

/**
 * A shape that is both chosen and a companion of another moves once, because `changeShapes` puts
 * the ids in a set.
 */
const moveWhole = (
  state: SplineEditorState,
  ids: readonly string[],
  move: ReturnType<typeof movedBy>,
) => changeShapes(state, withCompanions(state, ids), shape => placeShape(shape, move))

export const transformReducers = {
  MOVE_FEATURES: stepOfDrag((state, { featureIds, deltaX, deltaY }) => {
    if (featureIds.length === 0) return state
    return moveWhole(state, featureIds, movedBy(deltaX, deltaY))
  }),
  // Moves the selected shapes whole, with their companions. With a node selected, only that node
  // moves, and the shape's companions stay.
  NUDGE_SELECTION(state, { deltaX, deltaY }) {
    const { selection } = state
    if (selection.type === 'none' || (deltaX === 0 && deltaY === 0)) return state
    const move = movedBy(deltaX, deltaY)
    if (selection.type !== 'point') return moveWhole(state, selectedIds(selection), move)
    const { featureId, pointIndex } = selection
    const shape = state.features.find(({ id }) => id === featureId)
    const node = shape?.points[pointIndex]
    // `moveNode` wants the new position, not the distance, so the move is applied to the node
    // first. A node that no longer exists leaves the state alone.
    const moved = shape && node && moveNode(shape, pointIndex, move(node))
    return moved ? changeShapes(state, [featureId], () => withNodes(shape, moved)) : state
  },
  DUPLICATE_FEATURES(state, { featureIds, offsetX = 0, offsetY = 0 }) {
    const sources = shapesOf(state, featureIds)
    if (sources.length === 0) return state
    const names = new ShapeNames(state.features)
    const copies = sources.map(source => duplicateShape(source, offsetX, offsetY, names))
    // Each copy is added at the end of the list of the layer it names in `layerId`, and the copies
    // become the selection.
    const copyIds = idsByLayer(copies)
    return {
      ...state,
      features: [...state.features, ...copies],
      layers: state.layers.map(layer => withShapes(layer, copyIds.get(layer.id) ?? [])),
      selection: selectionOf(copies.map(({ id }) => id)),
    }
  },
  EXTRUDE_FEATURES(state, { featureIds, offsetMeters, updates }) {
    if (!isDistance(offsetMeters)) return state
    const names = new ShapeNames(state.features)
    // From source to band, so that the layers can place each band next to the shape it came from.
    const bandIds = new Map<string, string>()
    const bands = shapesOf(state, featureIds).flatMap(source => {
      const band = extrudeShape(source, offsetMeters, updates, names)
      // A source that gives no band is skipped; the others are still extruded. If none gives one,
      // the state stays the same.
      if (!band) return []
      bandIds.set(source.id, band.id)
      return [band]
    })
    if (bands.length === 0) return state
    return {
      ...state,
      features: [...state.features, ...bands],
      layers: state.layers.map(layer =>
        layer.featureIds.some(id => bandIds.has(id))
          ? {
              ...layer,
              // Under its source, which covers the inner part of it.
              featureIds: layer.featureIds.flatMap(id => {
                // A band x made from b turns [a, b] into [a, x, b].
                const band = bandIds.get(id)
                return band ? [band, id] : [id]
              }),
            }
          : layer,
      ),
      selection: selectionOf(bands.map(({ id }) => id)),
    }
  },
  SCALE_FEATURES(state, { featureIds, scale }) {
    if (featureIds.length === 0 || !isScale(scale)) return state
    // Each shape is scaled about its own centre, so shapes grow or shrink where they stand and
    // their distances are not scaled.
    return changeShapes(state, featureIds, shape => {
      const centre = centreOfShapes([shape])
      return centre ? placeShape(shape, scaledAbout(centre, scale)) : shape
    })
  },
  SCALE_FEATURES_FROM_CENTER(state, action) {
    const centre = isScale(action.scale) && groupCentre(state, action)
    if (!centre) return state
    // One centre serves all the shapes, so the gaps between them scale too: at scale 2, a point 10
    // from the centre ends up 20 from it.
    const place = scaledAbout([...centre], action.scale)
    return changeShapes(state, action.featureIds, shape => placeShape(shape, place))
  },
  ROTATE_FEATURES(state, action) {
    // A failed check leaves `false` here and a missing centre `undefined`; the next line treats
    // both alike.
    const centre = Number.isFinite(action.angleDegrees) && groupCentre(state, action)
    if (!centre) return state
    // The centre comes from the named shapes alone, but companions turn about it with them.
    return changeShapes(state, withCompanions(state, action.featureIds), shape =>
      turnedShape(shape, [...centre], action.angleDegrees),
    )
  },
  OFFSET_FEATURES(state, { featureIds, offsetMeters }) {
    if (featureIds.length === 0 || !isDistance(offsetMeters)) return state
    // A shape for which the offset has no result stays as it is, without holding up the others.
    return changeShapes(state, featureIds, shape => offsetFeature(shape, offsetMeters) ?? shape)
  },
} satisfies ReducerTable<
  | 'MOVE_FEATURES'
  | 'NUDGE_SELECTION'
  | 'DUPLICATE_FEATURES'
  | 'EXTRUDE_FEATURES'
  | 'SCALE_FEATURES'
  | 'SCALE_FEATURES_FROM_CENTER'
  | 'ROTATE_FEATURES'
  | 'OFFSET_FEATURES'
>

/** Controls that the edit does not give stay as they are. */
export const withNodes = (
  shape: LayoutFeature,
  {
    points,
    controls = shape.bezierControls,
  }: Pick<LayoutFeature, 'points'> & {
    controls?: LayoutFeature['bezierControls']
  },
): LayoutFeature => ({ ...shape, points, ...(controls && { bezierControls: controls }) })
