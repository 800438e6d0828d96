import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { lookTreeMix } from '../../../course/catalogs/look/course-look'
import { onTurfTest } from '../../../course/catalogs/surfaces/turf-test'
import { treePresetMix } from '../../../course/catalogs/trees/regional-planting-mixes'
import { groundSettingsOf } from '../../../course/draft/shapes/ground-setting-words'
import { groundTypeChoices } from '../../../course/draft/shapes/ground-type-choices'
import { shapeOriginLabel } from '../../../course/draft/shapes/shape-names'
import { buildStepGroups } from '../../../course/draft/steps/step-groups'
import { stepLayerKinds } from '../../../course/draft/steps/studio-steps'
import type { ObjectBrush } from '../../../course/layout/lay-library-objects'
import type { LayoutDocument } from '../../../course/layout/records'
import { libraryObjectSpacing } from '../../../course/sources/map/placed-objects'
import { useShapeSelectRequest } from '../../draft/shape-select-request'
import type { FeatureEdits, MapTool, SplineEditorHandle } from '../../editor/editor-inputs'
import type { EditorTool } from '../../editor/editor-state'
import { useLeaveGuard } from '../../frame/unsaved-changes'
import { Notice } from '../../kit/notice'
import type { StepBodyProps } from '../step-body-props'
import { tourSelectNothingEvent, tourSelectShapeEvent } from '../tour/select-shape-event'
import { FindTrees } from '../trees/planting/find-trees'
import { NewPlantOptions } from '../trees/planting/new-plant-options'
import type { PlantSite } from '../trees/planting/plant-state'
import { PlantsContext } from '../trees/planting/plant-store'
import { PlantingNotes } from '../trees/planting/planting-notes'
import { SelectedTreeArea } from '../trees/planting/tree-area-card'
import { usePlantPick } from '../trees/planting/use-plant-pick'
import { useStepPlants } from '../trees/planting/use-step-plants'
import { useRockCount } from '../trees/stored/course-plants'
import {
  areaOfShape,
  isTreeAreaShapeId,
  parseTreeAreaShapeId,
  treeAreaNames,
  treeAreaOrigin,
} from '../trees/stored/drawn-tree-areas'
import type { CourseMapEditor } from './course-map-editor'
import { createEditReturns } from './edit-returns'
import type { MapPanelProps, MapSelection } from './map-panel-props'
import { mapPanels } from './map-panels'
import { mapShapeList, renameEdits, shapeTitles } from './map-shape-list'
import {
  drawKindsOf,
  mapStepDocument,
  type PlacedKind,
  plantDrawnWith,
  plantTapOf,
  rocksGroupId,
  stepFeatureIds,
  visibilityGroups,
} from './map-step-document'
import { copyBlockReason, shapesOfUnits, sortGesture, unitsToSelect } from './map-step-edits'
import { ObjectLibraryPicker, objectBrushKinds } from './object-library-picker'
import { MapLoading, StudioMapLoading } from './studio-map-loading'
import { useAlignedFrame } from './use-aligned-frame'
import { useMapPictures } from './use-map-pictures'
import { useMapStepHistory } from './use-map-step-history'
import { usePlacedModelNames } from './use-placed-model-names'

type ReadyCourse = CourseMapEditor & Required<Pick<CourseMapEditor, 'doc' | 'shapes'>>

/** The steps that are worked on the map: every shape is shown, and those of the step are edited. */
export default function MapStepPage({ course, ...step }: StepBodyProps) {
  return isReady(course) ? <MapStep {...step} course={course} /> : <MapLoading />
}

const isReady = (course: CourseMapEditor): course is ReadyCourse =>
  course.doc !== undefined && course.shapes !== undefined

const newId = () => crypto.randomUUID()
const nothingSelected: MapSelection = { ids: [], node: null }

function MapStep({ course, step, steps, previewLook }: StepBodyProps & { course: ReadyCourse }) {
  const { doc, shapes, sources, stored } = course
  const storedSources = doc.sources
  const editor = useRef<SplineEditorHandle>(null)
  const [tool, setTool] = useState<{ tool: EditorTool; kind: PlacedKind | null }>({
    tool: 'select',
    kind: null,
  })
  const [selection, setSelection] = useState(nothingSelected)
  const [brush, setBrush] = useState<ObjectBrush>({
    objectType: 'bench',
    spacingM: libraryObjectSpacing.default,
    snap: false,
  })
  const kinds = useMemo(() => stepLayerKinds(step), [step])
  const hasTrees = kinds.some(({ id }) => id === 'trees')

  const { plants, layer, rockCount, areaNames, setShownGroups } = useStepTrees(
    course,
    hasTrees,
    tool,
  )
  const { areas: areaRecords, areaShapes: areas } = plants
  const plantPick = usePlantPick(plants)
  const groups = useMemo(() => buildStepGroups(steps, shapes), [steps, shapes])
  const own = useMemo(() => stepFeatureIds(groups, step.id), [groups, step])

  const [refused, setRefused] = useState<{ reason: string | null }>({ reason: null })
  const stepAreas = hasTrees ? areas : noAreas
  const document = useMemo(
    () => mapStepDocument(shapes, step, own, doc.sharedShapes, stepAreas),
    [shapes, step, own, doc.sharedShapes, stepAreas],
  )
  const { treeCount } = course
  const stepGroups = useMemo(
    () =>
      visibilityGroups(groups, group => group.step === step.id, { areas, treeCount, rockCount }),
    [groups, step, areas, treeCount, rockCount],
  )
  const modelNames = usePlacedModelNames(shapes)
  const modelsOnCourse = usePlacedModelNames(stored)
  const titlesOnCourse = useMemo(() => {
    if (!stored) return undefined
    const ids = stepFeatureIds(buildStepGroups(steps, stored), step.id)
    return shapeTitles(stored, storedSources, [...ids], modelsOnCourse)
  }, [stored, storedSources, steps, step.id, modelsOnCourse])
  const list = useMemo(() => {
    if (!sources) return undefined
    const ids = [...own, ...stepAreas.map(({ id }) => id)]
    const withAreas = { ...shapes, features: [...shapes.features, ...stepAreas] }
    const ownNames = new Map([...modelNames, ...areaNames])
    return mapShapeList(withAreas, sources, ids, ownNames, titlesOnCourse)
  }, [sources, own, stepAreas, shapes, modelNames, areaNames, titlesOnCourse])

  const originOf = useMemo(() => shapeOriginLabel(storedSources), [storedSources])
  const { editAreas, renameArea, selectIn, deselect, state } = plants.store
  const { latest, apply, base } = course
  const shapeList = useMemo(
    () =>
      list && {
        ...list,
        origin: (id: string) => {
          const area = areaOfShape(areaRecords, id)
          return area ? treeAreaOrigin(area) : originOf(shapes.sources.get(id))
        },
        onRename(id: string, name: string) {
          const now = latest()
          if (areaOfShape(areaRecords, id)) renameArea(id, name)
          else if (now.sources && now.shapes) {
            apply(renameEdits(now.shapes, now.sources, id, name, newId))
          }
        },
      },
    [list, areaRecords, renameArea, originOf, shapes, latest, apply],
  )

  const [returns] = useState(createEditReturns)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit that is refused brings no document
  useLayoutEffect(() => {
    if (returns.mustReturn(document, course.isUpToDate)) editor.current?.restoreDocument()
  }, [returns, document, course.isUpToDate, refused])

  useLeaveGuard({
    isDirty: () => editor.current?.isDrawing() ?? false,
    unsavedMessage: 'The shape you are drawing is not closed yet, and would be lost.',
  })

  const drawn = useRef(nothingDrawn)
  const [drawnUnits] = useState(() => new Map<string, string>())
  const onFeaturesEdited = useCallback(
    (told: FeatureEdits) => {
      returns.isEdited()
      const { sources, shapes: layout } = latest()
      if (!sources || !layout) return
      const gesture = sortGesture(told, {
        sources,
        layout,
        base,
        steps,
        step,
        brush,
        treeAreas: stepAreas,
        drawnUnits,
      })
      const { changes, refusal, unitOfShape, treeAreas } = gesture
      const filled = editAreas(treeAreas.changed, treeAreas.removed, treeAreas.drawn)
      for (const [id, unit] of unitOfShape) drawnUnits.set(id, unit)
      const units = new Set([...unitsToSelect(told, layout, unitOfShape), ...filled])
      if (units.size > 0) {
        const ids = new Set([...told.added, ...told.changed].map(({ id }) => id))
        drawn.current = { ids, units }
      }
      const isTaken = apply(changes)
      const reason = isTaken ? refusal : null
      if (reason || changes.length === 0 || !isTaken) setRefused({ reason })
      else setRefused(before => (before.reason ? { reason: null } : before))
    },
    [returns, latest, drawnUnits, stepAreas, editAreas, base, steps, step, brush, apply],
  )
  // Whoever draws areas reads beside the map how many trees each has got: a selection would hide that.
  useSelectDrawn(drawn, shapes, tool.tool === 'select' ? stepAreas : noAreas, editor, selection)
  useTourSelection(editor, own, shapes)
  useShapeSelectRequest(shapes.features, id => editor.current?.showFeature(id) ?? false)

  const lookGround = course.look.ground === 'desert' ? 'desert' : 'parkland'
  const hasTreeLayer = layer !== undefined
  const drawKinds = useMemo(
    () => drawKindsOf(kinds, lookGround, hasTreeLayer),
    [kinds, lookGround, hasTreeLayer],
  )
  const brushKind = tool.tool === 'spline' ? objectBrushKinds.get(tool.kind?.surface ?? '') : null
  const drawKindOptions = useMemo(
    () =>
      brushKind ? (
        <ObjectLibraryPicker brush={brush} kind={brushKind} onChange={setBrush} />
      ) : (
        newPlantOptions
      ),
    [brushKind, brush],
  )
  const typeChoices = useCallback(
    (ids: readonly string[]) => {
      const isLocked = ids.some(id => !own.has(id) || !shapes.sources.get(id)?.editable)
      return isLocked ? null : groundTypeChoices(shapes, ids)
    },
    [own, shapes],
  )
  const onToolChange = useCallback(
    (now: EditorTool, kind: PlacedKind | null) => {
      setTool({ tool: now, kind })
      if (now !== 'select') deselect()
    },
    [deselect],
  )
  const onSelectionChange = useCallback(
    (ids: string[], node: MapSelection['node']) => {
      setSelection(ids.length === 0 ? nothingSelected : { ids, node })
      // Whoever has gone on to another shape keeps that one.
      if (ids.some(id => !drawn.current.ids.has(id))) drawn.current = nothingDrawn
      if (ids.length > 0 && state().plants.length > 0) deselect()
    },
    [state, deselect],
  )
  const hasPlantPick = plantPick !== null
  const pictures = useMapPictures(course, editor)
  const sidebarTop = useMemo(() => {
    const panel: MapPanelProps = { course, selection, tool: tool.tool, hasPlantPick, previewLook }
    const panels = mapPanels.filter(
      ({ kind, isShown }) =>
        (!kind || kinds.some(({ id }) => id === kind)) && (isShown?.(panel) ?? true),
    )
    const hasArea = hasTrees && selection.ids.some(isTreeAreaShapeId)
    // The step of the trees has these among its panels.
    const hasPlantingNotes = !hasTrees && hasTreeLayer
    if (!refused.reason && !hasArea && !hasPlantingNotes && panels.length === 0) return null
    return (
      <>
        {refused.reason && <Notice tone="danger">{refused.reason}</Notice>}
        {hasArea && <SelectedTreeArea selectedIds={selection.ids} />}
        {hasPlantingNotes && <PlantingNotes />}
        {panels.map(({ id, Panel }) => (
          <Panel key={id} {...panel} />
        ))}
      </>
    )
  }, [course, selection, tool, hasPlantPick, previewLook, kinds, hasTrees, hasTreeLayer, refused])

  return (
    <PlantsContext value={plants}>
      <StudioMapLoading
        history={useMapStepHistory(course)}
        doc={doc}
        editorRef={editor}
        overlays={pictures}
        document={document}
        stepGroups={stepGroups}
        shapeList={shapeList}
        drawKinds={drawKinds}
        drawKindOptions={drawKindOptions}
        typeChoices={typeChoices}
        copyBlockReason={copyBlockReason}
        onFeaturesEdited={onFeaturesEdited}
        onToolChange={onToolChange}
        onSelectionChange={onSelectionChange}
        onShownStepsChange={setShownGroups}
        mapLayer={layer}
        layerPick={hasTrees ? plantPick : undefined}
        onRegionSelect={hasTrees ? selectIn : undefined}
        sidebarList={hasTrees ? findTrees : undefined}
        sidebarTop={sidebarTop}
      />
    </PlantsContext>
  )
}

// The editor is drawn again for each new element.
const findTrees = <FindTrees />
const newPlantOptions = <NewPlantOptions />

const noAreas: PlantSite['areaShapes'] = []

/** Trees and rocks, as far as the step shows or edits them. */
function useStepTrees(
  course: ReadyCourse,
  hasTrees: boolean,
  { tool, kind }: { tool: EditorTool; kind: PlacedKind | null },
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
  const stepPlants = useStepPlants(doc.courseId, isNeeded ? frame : null, {
    drawing: tool === 'spline' ? plantDrawnWith(kind) : null,
    tapWith,
    treeMix: mix,
    onTurf,
    draft: layerChanges,
    onEdit: applyLayer,
    onDrop: dropLayer,
    newRef,
    countSpecies: hasTrees,
    ownTrees,
    hidesTrees: !shown.trees,
    hidesRocks: !shown.rocks,
  })
  const { areas, areaShapes } = stepPlants.plants
  const areaNames = useMemo(() => treeAreaNames(areas, areaShapes), [areaShapes, areas])
  return { ...stepPlants, rockCount: useRockCount(course, frame), areaNames, setShownGroups }
}

/** What was drawn, copied or retyped last: its shapes as the editor knows them, and what they are now. */
type Drawn = { ids: ReadonlySet<string>; units: ReadonlySet<string> }
const nothingDrawn: Drawn = { ids: new Set(), units: new Set() }

/** Shapes get other ids once they are part of the course, and stay selected all the same. */
function useSelectDrawn(
  drawn: { current: Drawn },
  { sources }: LayoutDocument,
  areas: PlantSite['areaShapes'],
  editor: { current: SplineEditorHandle | null },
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
function useTourSelection(
  editor: { current: SplineEditorHandle | null },
  own: ReadonlySet<string>,
  { sources }: LayoutDocument,
) {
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
