import { useContext, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { DraftContext, useDraft } from '../../draft/use-draft'
import { useStepHistory } from '../use-step-undo'
import type { CourseMapEditor } from './course-map-editor'
import { createMapStepHistory } from './map-step-history'
import type { MapHistoryButtons } from './studio-map-loading'

const lookParts = ['look'] as const
const ofLook = "changing the course's look"

/** Keeps its identity while the buttons stay as they are. */
export function useMapStepHistory(course: CourseMapEditor): MapHistoryButtons {
  const { undo: undoMap, redo: redoMap, canUndo, canRedo, undoWhat, redoWhat } = course
  const map = useRef({ undo: undoMap, redo: redoMap })
  useEffect(() => {
    map.current = { undo: undoMap, redo: redoMap }
  }, [undoMap, redoMap])
  const source = useContext(DraftContext)
  const look = useStepHistory(lookParts)
  const history = useMemo(
    () =>
      source &&
      look &&
      createMapStepHistory(source, look, {
        undo: () => map.current.undo(),
        redo: () => map.current.redo(),
      }),
    [source, look],
  )
  useLayoutEffect(() => history?.follow(), [history])
  const { last, next } = useDraft(() => ({ last: history?.lastOf(), next: history?.nextOf() }))
  return useMemo(
    () => ({
      undo: history?.undo ?? undoMap,
      redo: history?.redo ?? redoMap,
      canUndo: last === 'look' || canUndo,
      canRedo: next === 'look' || canRedo,
      undoWhat: last === 'look' ? ofLook : undoWhat,
      redoWhat: next === 'look' ? ofLook : redoWhat,
    }),
    [history, undoMap, redoMap, last, next, canUndo, canRedo, undoWhat, redoWhat],
  )
}
