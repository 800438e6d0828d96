import { type RefObject, useCallback, useLayoutEffect, useState } from 'react'
import type { MapBatch } from '../../../course/draft/changes/map-history'
import {
  applyWaterStretchEdits,
  waterStretchEditsById,
} from '../../../course/draft/shapes/water-edits'
import type { CourseDraft } from '../../draft/course-draft'
import { useDraft, useDraftSource } from '../../draft/use-draft'
import type {
  FeatureEdits,
  SplineEditorHandle,
  SplineEditorInputs,
} from '../../editor/editor-inputs'
import { useLeaveGuard } from '../../frame/unsaved-changes'
import type { PlantStore } from '../trees/planting/plant-store'
import type { CourseMapEditor } from './course-map-editor'
import { createEditReturns } from './edit-returns'
import { type Editing, sortGesture, unitsToSelect } from './map-step-edits'
import type { DrawnShapes } from './use-map-step-selection'

type StepMap = Pick<Editing, 'steps' | 'step' | 'brush' | 'treeAreas'> & {
  editor: RefObject<SplineEditorHandle | null>
  /** As the editor was given it last. */
  document: SplineEditorInputs['document']
  editAreas: PlantStore['editAreas']
  selectDrawn(drawn: DrawnShapes): void
}

const latestEditOf = ({ map }: Pick<CourseDraft, 'map'>) => map.batches[map.cursor - 1]

/** Turns what the player does to shapes on a step's map into edits of the draft; `refusal` says why one wasn't taken. */
export function useMapStepGestures(
  { latest, apply, base, isUpToDate, layerChanges }: CourseMapEditor,
  map: StepMap,
) {
  const { editor, document, steps, step, brush, treeAreas, editAreas, selectDrawn } = map
  const source = useDraftSource()
  const latestEdit = useDraft(latestEditOf)
  const [refused, setRefused] = useState<{ reason: string | null; after?: MapBatch }>({
    reason: null,
  })

  const [returns] = useState(createEditReturns)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit that is refused brings no document
  useLayoutEffect(() => {
    if (returns.mustReturn(document, isUpToDate)) editor.current?.restoreDocument()
  }, [returns, document, isUpToDate, refused])

  useLeaveGuard({
    isDirty: () => editor.current?.isDrawing() ?? false,
    unsavedMessage: 'The shape you are drawing is not closed yet, and would be lost.',
  })

  /** What the shapes drawn so far have become. */
  const [drawnUnits] = useState(() => new Map<string, string>())
  const onFeaturesEdited = useCallback(
    (featureEdits: FeatureEdits) => {
      returns.markEditorAhead()
      const { sources, shapes: layout } = latest()
      if (!sources || !layout) return
      const withShores = applyWaterStretchEdits(sources, waterStretchEditsById(layerChanges))
      const editing = {
        sources: withShores,
        layout,
        base,
        steps,
        step,
        brush,
        treeAreas,
        drawnUnits,
      }
      const { changes, refusal, unitOfShape, treeAreas: areas } = sortGesture(featureEdits, editing)
      const filled = editAreas(areas.changed, areas.removed, areas.drawn)
      for (const [id, unit] of unitOfShape) drawnUnits.set(id, unit)
      const units = new Set([...unitsToSelect(featureEdits, layout, unitOfShape), ...filled])
      if (units.size > 0) {
        selectDrawn({
          ids: new Set([...featureEdits.added, ...featureEdits.changed].map(({ id }) => id)),
          units,
        })
      }
      const isTaken = apply(changes)
      const reason = isTaken ? refusal : null
      if (reason || changes.length === 0 || !isTaken) {
        setRefused({ reason, after: latestEditOf(source.read()) })
      }
    },
    [
      returns,
      source,
      latest,
      drawnUnits,
      treeAreas,
      editAreas,
      selectDrawn,
      base,
      steps,
      step,
      brush,
      apply,
      layerChanges,
    ],
  )
  // The next edit settles it, and so does an undo; neither brings it back when it is undone in turn.
  if (refused.reason && refused.after !== latestEdit) setRefused({ reason: null })
  return { refusal: refused.reason, onFeaturesEdited }
}
