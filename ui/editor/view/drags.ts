/** The drags on the editor's map. Each is made at its press, and holds what it alone needs until the release. */
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { panDelta } from '../../map/pan-speed'
import type { EditorSession } from '../editor-session'
import type { DragTarget } from '../editor-state'
import { toView } from './viewport'

/** Of React's and the browser's mouse events alike. */
export type Pointer = Pick<
  MouseEvent,
  'clientX' | 'clientY' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'button' | 'buttons'
>

/** Places and distances are canvas metres. */
interface Move {
  point: Point
  /** How far that is from the press. */
  by: Point
  pointer: Pointer
}

export interface Drag {
  /** None while the whole layout slides: the document changes at the release alone. */
  target?: DragTarget
  /** As in `MouseEvent.buttons`; the left one when missing. */
  button?: number
  /** How far the pointer moves, in pixels, before the drag begins. */
  slack?: number
  move(move: Move): void
  release?(hasMoved: boolean): void
}

const slack = { selected: 4, other: 10 }

/** These are two parts of one picture. */
const overlayPairs = [
  ['googleOverlay', 'googleOverlayOuter'],
  ['bingOverlay', 'bingOverlayOuter'],
]

export const isCtrl = (pointer: Pointer) =>
  (pointer.ctrlKey || pointer.metaKey) && !pointer.shiftKey

export const minus = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1]]

/** On one axis while Ctrl is held. */
function displacement({ by: [x, y], pointer }: Move): Point {
  if (!isCtrl(pointer)) return [x, y]
  return Math.abs(x) >= Math.abs(y) ? [x, 0] : [0, y]
}

/** The ground stays under the pointer; the player's pan speed multiplies that. */
export function panMap({ editor: { viewport } }: EditorSession, press: Point, button = 1): Drag {
  let from = toView(viewport.get(), press)
  return {
    target: { type: 'map' },
    button,
    // A press of the left button may be a click.
    slack: button === 1 ? slack.selected : 0,
    move({ point }) {
      const { panX, panY, zoom } = viewport.get()
      const to = toView({ panX, panY, zoom }, point)
      const { dx, dy } = panDelta(...minus(to, from), 1)
      from = to
      viewport.set({ panX: panX + dx, panY: panY + dy, zoom })
    },
  }
}

/** The pressed shape, with all others that were selected together with it. */
export function moveShapes(
  { editor: { dispatch } }: EditorSession,
  pressedId: string,
  selected: readonly string[],
): Drag {
  const wasSelected = selected.includes(pressedId)
  const ids = wasSelected ? selected : [pressedId]
  let applied: Point = [0, 0]
  return {
    target: { type: 'features', ids },
    slack: wasSelected ? slack.selected : slack.other,
    move(move) {
      const by = displacement(move)
      const [deltaX, deltaY] = minus(by, applied)
      applied = by
      if (deltaX !== 0 || deltaY !== 0) {
        dispatch({ type: 'MOVE_FEATURES', featureIds: ids, deltaX, deltaY })
      }
    },
  }
}

export function moveVertex(
  { editor }: EditorSession,
  { id: featureId, points }: LayoutFeature,
  pointIndex: number,
): Drag {
  const { selection } = editor.getState()
  const wasSelected =
    selection.type === 'point' &&
    selection.featureId === featureId &&
    selection.pointIndex === pointIndex
  const [x, y] = points[pointIndex]!
  return {
    target: { type: 'point', featureId, pointIndex },
    slack: wasSelected ? slack.selected : slack.other,
    move(move) {
      const [byX, byY] = displacement(move)
      const newPosition: Point = isCtrl(move.pointer) ? [x + byX, y + byY] : move.point
      editor.dispatch({ type: 'MOVE_POINT', featureId, pointIndex, newPosition })
    },
  }
}

export const moveHandle = (
  { editor: { dispatch } }: EditorSession,
  handle: { featureId: string; segmentIndex: number; controlIndex: 0 | 1 },
): Drag => ({
  target: { type: 'bezier-control', ...handle },
  slack: slack.selected,
  move({ point, pointer }) {
    dispatch({
      type: 'MOVE_BEZIER_CONTROL',
      ...handle,
      newPosition: point,
      breakConstraint: pointer.shiftKey,
      snapAngle: pointer.ctrlKey || pointer.metaKey,
    })
  },
})

export function movePicture({ editor: { dispatch } }: EditorSession, id: string): Drag {
  const overlayIds = overlayPairs.find(ids => ids.includes(id)) ?? [id]
  let applied: Point = [0, 0]
  return {
    target: { type: 'overlay', id },
    slack: slack.selected,
    move({ by }) {
      const [deltaX, deltaY] = minus(by, applied)
      applied = by
      dispatch({ type: 'MOVE_OVERLAY', overlayIds, deltaX, deltaY })
    },
  }
}

/** All shapes slide under the hand, and the host hears of it once. */
export function slideLayout({ editor, inputs, shapesShift }: EditorSession): Drag {
  shapesShift.set([0, 0])
  return {
    slack: slack.selected,
    move: ({ by }) => shapesShift.set(by),
    release() {
      const [x, y] = shapesShift.get()!
      if (x !== 0 || y !== 0) {
        const featureIds = editor.getState().features.map(({ id }) => id)
        editor.dispatch({ type: 'MOVE_FEATURES', featureIds, deltaX: x, deltaY: y })
        inputs.get().onShapesMoved?.({ x, y })
      }
      shapesShift.set(null)
    },
  }
}
