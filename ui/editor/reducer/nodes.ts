/*
 * Edits single nodes and handles of a shape. A handler looks the shape up, lets a function from
 * `../bezier` work out the new geometry, and writes the result back through `changeShapes`. If the
 * shape is missing or the edit gives no result, the state comes back as it was. Moves use
 * `stepOfDrag`, because the start of a drag has already recorded the state to return to.
 */
import { moveHandle, moveNode, retractHandle, setNodeType } from '../bezier/edit-nodes'
import { insertNode } from '../bezier/insert-node'
import { removeNode } from '../bezier/remove-node'
import { isStraightSurface } from '../canvas/surface-kinds'
import {
  changeShapes,
  noSelection,
  type ReducerTable,
  removeShapes,
  shapeById,
  stepOfDrag,
} from './reducer-parts'
import { withNodes } from './transforms'

/**
 * `most` itself is allowed, so the caller decides whether the place after the last node counts.
 */
const clamped = (index: number, most: number) => Math.min(most, Math.max(0, index))

export const nodeReducers = {
  INSERT_POINT(state, { featureId, pointIndex, point }) {
    const shape = shapeById(state, featureId)
    if (!shape) return state
    // An index equal to the number of points adds a node at the end, so the limit is the length
    // and not the length minus one.
    const index = clamped(pointIndex, shape.points.length)
    const inserted = insertNode(shape, index, point)
    return {
      ...changeShapes(state, [featureId], () => ({
        ...withNodes(shape, inserted),
        nodeTypes: inserted.nodeTypes,
      })),
      selection: { type: 'point', featureId, pointIndex: index },
    }
  },
  DELETE_POINT(state, { featureId, pointIndex, preserveShape = true }) {
    const shape = shapeById(state, featureId)
    if (!shape?.points.length) return state
    const index = clamped(pointIndex, shape.points.length - 1)
    const rest = removeNode(shape, index, preserveShape)
    // No result means that no shape can remain without this node, so the whole shape goes, out of
    // its layer as well.
    if (!rest) {
      return { ...state, ...removeShapes(state, new Set([featureId])), selection: noSelection }
    }
    // `withNodes` leaves `nodeTypes` alone, so they are written here too. The selection stays at
    // the same index, now the next node, or falls back to the last: deleting node 3 of four leaves
    // three and selects 2.
    return {
      ...changeShapes(state, [featureId], () => ({
        ...withNodes(shape, rest),
        nodeTypes: rest.nodeTypes,
      })),
      selection: {
        type: 'point',
        featureId,
        pointIndex: Math.min(index, rest.points.length - 1),
      },
    }
  },
  MOVE_POINT: stepOfDrag((state, { featureId, pointIndex, newPosition }) => {
    const shape = shapeById(state, featureId)
    const moved = shape && moveNode(shape, pointIndex, newPosition)
    return moved ? changeShapes(state, [featureId], () => withNodes(shape, moved)) : state
  }),
  MOVE_BEZIER_CONTROL: stepOfDrag(
    (state, { featureId, segmentIndex, controlIndex, newPosition, ...options }) => {
      const shape = shapeById(state, featureId)
      const moved = shape && moveHandle(shape, segmentIndex, controlIndex, newPosition, options)
      if (!moved) return state
      // Node types are replaced only when moving the handle changed them; otherwise the shape
      // keeps its own.
      return changeShapes(state, [featureId], () => ({
        ...shape,
        bezierControls: moved.controls,
        ...(moved.nodeTypes && { nodeTypes: moved.nodeTypes }),
      }))
    },
  ),
  RETRACT_HANDLE(state, { featureId, segmentIndex, controlIndex }) {
    const shape = shapeById(state, featureId)
    const retracted = shape && retractHandle(shape, segmentIndex, controlIndex)
    if (!retracted) return state
    const { controls: bezierControls, nodeTypes } = retracted
    return changeShapes(state, [featureId], () => ({ ...shape, bezierControls, nodeTypes }))
  },
  SET_NODE_TYPE(state, { featureId, pointIndex, nodeType }) {
    const shape = shapeById(state, featureId)
    // A node that isn't there and a surface with straight edges are both refused before any
    // controls are worked out.
    if (!shape?.points[pointIndex] || isStraightSurface(shape.surface)) return state
    const { controls, nodeTypes } = setNodeType(shape, pointIndex, nodeType)
    return changeShapes(state, [featureId], () => ({
      ...shape,
      ...(controls && { bezierControls: controls }),
      nodeTypes,
    }))
  },
} satisfies ReducerTable<
  | 'INSERT_POINT'
  | 'DELETE_POINT'
  | 'MOVE_POINT'
  | 'MOVE_BEZIER_CONTROL'
  | 'RETRACT_HANDLE'
  | 'SET_NODE_TYPE'
>
