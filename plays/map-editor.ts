/** The map editor on one of the studio's steps, without its window. */

import { islandMessage } from '../course/draft/shapes/edited-shapes'
import { streamEndMessage } from '../course/draft/shapes/stream-pieces'
import { buildStepGroups } from '../course/draft/steps/step-groups'
import { guideSteps, stepById } from '../course/draft/steps/studio-steps'
import type { LayoutFeature } from '../course/layout/layout-document'
import { libraryObjectSpacing } from '../course/sources/map/placed-objects'
import { compareFeatures } from '../ui/editor/edit-reports'
import type { EditorAction, SplineEditorState } from '../ui/editor/editor-state'
import { initialEditorState } from '../ui/editor/initial-state'
import { selectedIds } from '../ui/editor/reducer/reducer-parts'
import { canvasAssets } from '../ui/editor/shapes.fixture'
import { splineEditorReducer } from '../ui/editor/spline-editor-reducer'
import { mapStepDocument, stepFeatureIds } from '../ui/studio/map/map-step-document'
import {
  shapesOfUnits,
  sortGesture,
  unitsToSelect,
  withCourseIds,
} from '../ui/studio/map/map-step-edits'
import { expectOnMap } from './expect-on-map'
import type { Studio } from './studio'

const brush = { objectType: 'bench', spacingM: libraryObjectSpacing.default, snap: false }

export type MapEditor = ReturnType<typeof createMapEditor>

export function createMapEditor(studio: Studio) {
  /** What the shapes drawn before have become. */
  const drawnUnits = new Map<string, string>()
  let editor: { stepId: string; state: SplineEditorState } | null = null
  /** Edited last. */
  let units: ReadonlySet<string> = new Set()
  /** Meant last, maybe in a panel. */
  let meant = ''

  function shapes() {
    const { shapes, sources } = studio.map()
    if (!sources) throw new Error('The edits do not fit the course')
    return { shapes, sources }
  }

  function open(stepId: string): SplineEditorState {
    const { shapes: layout } = shapes()
    const own = stepFeatureIds(buildStepGroups(guideSteps, layout), stepId)
    const { sharedShapes, frame } = studio.course().doc
    const document = mapStepDocument(layout, stepById(stepId)!, own, sharedShapes, [])
    const empty = initialEditorState(canvasAssets({ canvasSizeMeters: frame.canvasSize }))
    return splineEditorReducer(empty, { type: 'REPLACE_DOCUMENT', ...document })
  }

  return {
    shapes,
    /** The shapes that were edited last. */
    latest: () => {
      const { shapes: layout } = shapes()
      const selected = editor ? selectedIds(editor.state.selection) : []
      return new Set([...shapesOfUnits(layout, units), ...selected, meant])
    },
    select: (id: string) => void (meant = id),
    /**
     * Does something in the editor, and files what it means. A quick player acts before the map was built with
     * the edit before: the editor still knows the shape by its old name.
     */
    gesture(
      stepId: string,
      act: (state: SplineEditorState) => readonly EditorAction[],
      isQuick = false,
    ) {
      const before = isQuick && editor?.stepId === stepId ? editor.state : open(stepId)
      const state = act(before).reduce(splineEditorReducer, before)
      const featureEdits = compareFeatures(before.features, state.features)
      if (!featureEdits) return
      editor = { stepId, state }
      const { shapes: layout, sources } = shapes()
      const { changes, unitOfShape, refusal } = sortGesture(featureEdits, {
        sources,
        layout,
        base: studio.base(),
        steps: guideSteps,
        step: stepById(stepId)!,
        brush,
        treeAreas: [],
        drawnUnits,
      })
      for (const [id, unit] of unitOfShape) drawnUnits.set(id, unit)
      units = new Set(unitsToSelect(featureEdits, layout, unitOfShape))
      const isTaken = studio.mapEdits().apply(changes)
      // Until a submit is read, the page has no names for what was drawn before it.
      const isFair =
        [islandMessage, streamEndMessage].includes(refusal ?? '') ||
        refusal?.startsWith('This stretch of the stream, between two crossings')
      if (isTaken && refusal && !isFair) throw new Error(`Refused: ${refusal}`)
      const edits = withCourseIds(featureEdits, layout, drawnUnits)
      if (isTaken && !refusal) {
        expectOnMap(edits, { shapes: layout, sources }, shapes(), unitOfShape, studio.base().doc)
      }
      // The page gives the editor back what an edit could not change.
      if (refusal || !isTaken) editor = null
    },
    /** The shape that the last gesture has left selected, as the editor knows it. */
    selected(): { stepId: string; shape: LayoutFeature } | undefined {
      const [id] = editor ? selectedIds(editor.state.selection) : []
      const shape = editor?.state.features.find(one => one.id === id)
      // Objects that were drawn along a line are single ones by now.
      const isFree =
        shape &&
        !shape.surface.startsWith('library_object') &&
        !editor!.state.lockedFeatureIds.has(shape.id)
      return isFree ? { stepId: editor!.stepId, shape } : undefined
    },
    /** Another document comes in. */
    renew: () => void (editor = null),
  }
}
