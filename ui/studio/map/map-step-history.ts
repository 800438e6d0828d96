import type { DraftSource } from '../../draft/use-draft'
import type { StepHistory } from '../step-history'
import type { CourseMapEditor } from './course-map-editor'

type Kind = 'map' | 'look'

/**
 * Undo for a step where both the map and the course's look are edited: the latest edit of either
 * first. The map's own history is older than the step, and goes on when the look's is at its end.
 */
export function createMapStepHistory(
  source: DraftSource,
  look: StepHistory,
  map: Pick<CourseMapEditor, 'undo' | 'redo'>,
) {
  let past: readonly Kind[] = []
  let future: readonly Kind[] = []
  let seen = { cursor: source.read().map.cursor, looks: look.steps() }
  let isMoving = false

  const move = (step: () => void) => {
    isMoving = true
    step()
    isMoving = false
    seen = { cursor: source.read().map.cursor, looks: look.steps() }
  }
  const did = (kind: Kind) => {
    past = [...past, kind]
    future = []
  }
  const lastOf = () => past.at(-1) ?? 'map'
  const nextOf = () => future[0] ?? 'map'

  const canUndo = () => lastOf() === 'look' || source.read().map.cursor > 0
  const canRedo = () => {
    const { batches, cursor } = source.read().map
    return nextOf() === 'look' || cursor < batches.length
  }

  return {
    canUndo,
    canRedo,
    lastOf,
    nextOf,

    /** Called after the look's own history has taken the same news in. */
    follow: () =>
      source.subscribe(() => {
        if (isMoving) return
        const now = { cursor: source.read().map.cursor, looks: look.steps() }
        if (now.cursor > seen.cursor) did('map')
        if (now.looks > seen.looks) did('look')
        // Put back by hand, or submitted.
        for (let gone = seen.looks - now.looks; gone > 0; gone--) {
          const place = past.lastIndexOf('look')
          past = past.filter((_, index) => index !== place)
        }
        if (!look.canRedo()) future = future.filter(kind => kind !== 'look')
        seen = now
      }),

    undo() {
      if (!canUndo()) return
      const last = lastOf()
      past = past.slice(0, -1)
      future = [last, ...future]
      move(last === 'look' ? look.undo : map.undo)
    },

    redo() {
      if (!canRedo()) return
      const next = nextOf()
      past = [...past, next]
      future = future.slice(1)
      move(next === 'look' ? look.redo : map.redo)
    },
  }
}
