import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import { useShapeSelectRequest } from '../../draft/shape-select-request'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import { tourSelectNothingEvent, tourSelectShapeEvent } from '../tour/select-shape-event'
import type { PlantSite } from '../trees/planting/plant-state'
import type { PlantStore } from '../trees/planting/plant-store'
import { parseTreeAreaShapeId } from '../trees/stored/drawn-tree-areas'
import type { MapSelection } from './map-panel-props'
import { shapesOfUnits } from './map-step-edits'

type Editor = RefObject<SplineEditorHandle | null>

/** What was drawn, copied or retyped last: its shapes as the editor knows them, and what they are now. */
export type DrawnShapes = { ids: ReadonlySet<string>; units: ReadonlySet<string> }

const nothingDrawn: DrawnShapes = { ids: new Set(), units: new Set() }
const nothingSelected: MapSelection = { ids: [], node: null }

/**
 * What is selected on a step's map: by the player, by a tour or a list elsewhere, or because it was just drawn.
 * `own` are the shapes of the step, and `areas` the tree areas that are selected once drawn.
 */
export function useMapStepSelection(
  editor: Editor,
  shapes: LayoutDocument,
  own: ReadonlySet<string>,
  areas: PlantSite['areaShapes'],
  { state, deselect }: PlantStore,
) {
  const [selection, setSelection] = useState(nothingSelected)
  const drawn = useRef(nothingDrawn)
  useSelectDrawn(drawn, shapes, areas, editor, selection)
  useTourSelection(editor, own, shapes)
  useShapeSelectRequest(shapes.features, id => editor.current?.showFeature(id) ?? false)

  const onSelectionChange = useCallback(
    (ids: string[], node: MapSelection['node']) => {
      setSelection(ids.length === 0 ? nothingSelected : { ids, node })
      // Whoever has gone on to another shape keeps that one.
      if (ids.some(id => !drawn.current.ids.has(id))) drawn.current = nothingDrawn
      if (ids.length > 0 && state().plants.length > 0) deselect()
    },
    [state, deselect],
  )
  /** As soon as the map has them. */
  const selectDrawn = useCallback((now: DrawnShapes) => {
    drawn.current = now
  }, [])
  return { selection, onSelectionChange, selectDrawn }
}

/** Shapes get other ids once they are part of the course, and stay selected all the same. */
function useSelectDrawn(
  drawn: { current: DrawnShapes },
  { sources }: LayoutDocument,
  areas: PlantSite['areaShapes'],
  editor: Editor,
  selection: MapSelection,
) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: shapes that waited for the end of a drag come in with a change of it
  useEffect(() => {
    const { units } = drawn.current
    const filled = areas.filter(({ id }) => units.has(parseTreeAreaShapeId(id).areaId))
    const ids = [...shapesOfUnits({ sources }, units), ...filled.map(({ id }) => id)]
    if (editor.current?.selectFeatures(ids)) drawn.current = nothingDrawn
  }, [drawn, sources, areas, editor, selection])
}

/** A tour tells of a selected shape, and asks for one first; it takes it back for what follows. */
function useTourSelection(editor: Editor, own: ReadonlySet<string>, { sources }: LayoutDocument) {
  useEffect(() => {
    const select = () => {
      const id = [...own].find(one => sources.get(one)?.editable)
      if (id) editor.current?.selectFeature(id)
    }
    const selectNothing = () => editor.current?.selectFeature(null)
    addEventListener(tourSelectShapeEvent, select)
    addEventListener(tourSelectNothingEvent, selectNothing)
    return () => {
      removeEventListener(tourSelectShapeEvent, select)
      removeEventListener(tourSelectNothingEvent, selectNothing)
    }
  }, [editor, own, sources])
}
