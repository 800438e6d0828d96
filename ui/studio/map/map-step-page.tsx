import { useCallback, useMemo, useRef, useState } from 'react'
import { groundTypeChoices } from '../../../course/draft/shapes/ground-type-choices'
import { buildStepGroups } from '../../../course/draft/steps/step-groups'
import { stepLayerKinds } from '../../../course/draft/steps/studio-steps'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import type { EditorTool } from '../../editor/editor-state'
import type { StepBodyProps } from '../step-body-props'
import { FindTrees } from '../trees/planting/find-trees'
import type { PlantSite } from '../trees/planting/plant-state'
import { PlantsContext } from '../trees/planting/plant-store'
import { usePlantPick } from '../trees/planting/use-plant-pick'
import { isReady, type ReadyCourse } from './course-map-editor'
import { MapPanelContext, MapPanels } from './map-panels'
import {
  mapStepDocument,
  type PlacedKind,
  stepFeatureIds,
  visibilityGroups,
} from './map-step-document'
import { copyBlockReason } from './map-step-edits'
import { MapLoading, StudioMap } from './studio-map'
import { type DrawTool, useDrawKinds } from './use-draw-kinds'
import { useMapPictures } from './use-map-pictures'
import { useMapStepGestures } from './use-map-step-gestures'
import { useMapStepHistory } from './use-map-step-history'
import { useMapStepList } from './use-map-step-list'
import { useMapStepPlants } from './use-map-step-plants'
import { useMapStepSelection } from './use-map-step-selection'

/** The steps that are worked on the map: every shape is shown, and those of the step are edited. */
export default function MapStepPage({ course, ...step }: StepBodyProps) {
  return isReady(course) ? <MapStep {...step} course={course} /> : <MapLoading />
}

function MapStep({ course, step, steps, previewLook }: StepBodyProps & { course: ReadyCourse }) {
  const { doc, shapes, treeCount } = course
  const editor = useRef<SplineEditorHandle>(null)
  const [tool, setTool] = useState<DrawTool>({ tool: 'select', kind: null })
  const kinds = useMemo(() => stepLayerKinds(step), [step])
  const hasTrees = kinds.some(({ id }) => id === 'trees')

  const { plants, layer, rockCount, setShownGroups } = useMapStepPlants(
    course,
    hasTrees,
    tool,
    editor,
  )
  const { areaShapes: areas, store } = plants
  const { editAreas, selectIn, deselect } = store
  const plantPick = usePlantPick(plants)
  const hasTreeLayer = layer !== undefined

  const groups = useMemo(() => buildStepGroups(steps, shapes), [steps, shapes])
  const own = useMemo(() => stepFeatureIds(groups, step.id), [groups, step])
  const treeAreas = hasTrees ? areas : noAreas
  const document = useMemo(
    () => mapStepDocument(shapes, step, own, doc.sharedShapes, treeAreas),
    [shapes, step, own, doc.sharedShapes, treeAreas],
  )
  const stepGroups = useMemo(
    () =>
      visibilityGroups(groups, group => group.step === step.id, { areas, treeCount, rockCount }),
    [groups, step, areas, treeCount, rockCount],
  )
  const shapeList = useMapStepList(course, plants, { step, steps, own, treeAreas })

  // Whoever draws areas reads beside the map how many trees each has got: a selection would hide that.
  const areasToSelect = tool.tool === 'select' ? treeAreas : noAreas
  const { selection, onSelectionChange, selectDrawn } = useMapStepSelection(
    editor,
    shapes,
    own,
    areasToSelect,
    store,
  )
  const { brush, ...drawing } = useDrawKinds(course, kinds, hasTreeLayer, tool)
  const { refusal, onFeaturesEdited } = useMapStepGestures(course, {
    editor,
    document,
    steps,
    step,
    brush,
    treeAreas,
    editAreas,
    selectDrawn,
  })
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
  const pictures = useMapPictures(course, editor)
  const panel = {
    course,
    selection,
    tool: tool.tool,
    hasPlantPick: plantPick !== null,
    hasTreeLayer,
    kinds,
    refusal,
    previewLook,
  }

  return (
    <PlantsContext value={plants}>
      <MapPanelContext value={panel}>
        <StudioMap
          history={useMapStepHistory(course)}
          doc={doc}
          editorRef={editor}
          overlays={pictures}
          document={document}
          stepGroups={stepGroups}
          shapeList={shapeList}
          {...drawing}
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
          sidebarTop={mapPanels}
        />
      </MapPanelContext>
    </PlantsContext>
  )
}

// The editor is drawn again for each new element.
const findTrees = <FindTrees />
const mapPanels = <MapPanels />

const noAreas: PlantSite['areaShapes'] = []
