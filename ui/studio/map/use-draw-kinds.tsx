import { useMemo, useState } from 'react'
import type { LayerKind } from '../../../course/catalogs/surfaces/layer-kinds'
import type { ObjectBrush } from '../../../course/layout/lay-library-objects'
import { libraryObjectSpacing } from '../../../course/sources/map/placed-objects'
import type { EditorTool } from '../../editor/editor-state'
import { NewPlantOptions } from '../trees/planting/new-plant-options'
import type { CourseMapEditor } from './course-map-editor'
import { drawKindsOf, type PlacedKind } from './map-step-document'
import { ObjectLibraryPicker, objectBrushKinds } from './object-library-picker'

export type DrawTool = { tool: EditorTool; kind: PlacedKind | null }

/** What can be drawn on a step's map, and with what. */
export function useDrawKinds(
  { look }: CourseMapEditor,
  kinds: readonly LayerKind[],
  hasTreeLayer: boolean,
  { tool, kind }: DrawTool,
) {
  const [brush, setBrush] = useState<ObjectBrush>({
    objectType: 'bench',
    spacingM: libraryObjectSpacing.default,
    snap: false,
  })
  const ground = look.ground === 'desert' ? 'desert' : 'parkland'
  const drawKinds = useMemo(
    () => drawKindsOf(kinds, ground, hasTreeLayer),
    [kinds, ground, hasTreeLayer],
  )
  const brushKind = tool === 'spline' ? objectBrushKinds.get(kind?.surface ?? '') : null
  const drawKindOptions = useMemo(
    () =>
      brushKind ? (
        <ObjectLibraryPicker brush={brush} kind={brushKind} onChange={setBrush} />
      ) : (
        newPlantOptions
      ),
    [brushKind, brush],
  )
  return { brush, drawKinds, drawKindOptions }
}

// The editor is drawn again for each new element.
const newPlantOptions = <NewPlantOptions />
