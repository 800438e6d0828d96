import { type RefObject, useCallback, useMemo, useState } from 'react'
import { lookTreeMix } from '../../../course/catalogs/look/course-look'
import { onTurfTest } from '../../../course/catalogs/surfaces/turf-test'
import { treePresetMix } from '../../../course/catalogs/trees/regional-planting-mixes'
import type { LayerChange } from '../../../course/draft/changes/draft-change'
import { groundSettingsOf } from '../../../course/draft/shapes/ground-settings-of'
import type { MapTool, SplineEditorHandle } from '../../editor/editor-inputs'
import type { EditorTool } from '../../editor/editor-state'
import { useStepPlants } from '../trees/planting/use-step-plants'
import { useRockCount } from '../trees/stored/course-plants'
import type { ReadyCourse } from './course-map-editor'
import { type PlacedKind, plantDrawnWith, plantTapOf, rocksGroupId } from './map-step-document'
import { useAlignedFrame } from './use-aligned-frame'

/** Trees and rocks, as far as the step shows or edits them. */
export function useMapStepPlants(
  course: ReadyCourse,
  hasTrees: boolean,
  { tool, kind }: { tool: EditorTool; kind: PlacedKind | null },
  editor: RefObject<SplineEditorHandle | null>,
) {
  const { doc, shapes, sources, look, layerChanges, applyLayer, dropLayer, newRef } = course
  const [shownGroups, setShownGroups] = useState<ReadonlySet<string>>()
  const shown = {
    trees: shownGroups ? shownGroups.has('trees') : hasTrees,
    rocks: shownGroups ? shownGroups.has(rocksGroupId) : hasTrees,
  }
  const isNeeded = hasTrees || shown.trees || shown.rocks
  const mix = useMemo(() => lookTreeMix(look) ?? treePresetMix(look.treePreset ?? ''), [look])
  const onTurf = useMemo(() => onTurfTest(shapes.features, mix), [shapes, mix])
  const ownTrees = useMemo(
    () =>
      !!sources &&
      groundSettingsOf(sources).some(
        ({ key, shape, value }) => key === 'trees.stored' && !shape && value === true,
      ),
    [sources],
  )
  const frame = useAlignedFrame(course)
  const tapWith = useCallback((now: MapTool) => plantTapOf(now, hasTrees), [hasTrees])
  const drawing = tool === 'spline' ? plantDrawnWith(kind) : null
  const onEdit = useCallback(
    (changes: readonly LayerChange[]) => {
      applyLayer(changes)
      if (drawing) editor.current?.showAgain([drawing === 'rock' ? rocksGroupId : 'trees'])
    },
    [applyLayer, drawing, editor],
  )
  const stepPlants = useStepPlants(doc.courseId, isNeeded ? frame : null, {
    drawing,
    tapWith,
    treeMix: mix,
    onTurf,
    draft: layerChanges,
    onEdit,
    onDrop: dropLayer,
    newRef,
    countSpecies: hasTrees,
    ownTrees,
    hidesTrees: !shown.trees,
    hidesRocks: !shown.rocks,
  })
  return { ...stepPlants, rockCount: useRockCount(course, frame), setShownGroups }
}
