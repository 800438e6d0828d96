/** What the map editor is given in a step of the guide. */
import { drawChoicesOf } from '../../../course/catalogs/surfaces/draw-targets'
import type { LayerKind } from '../../../course/catalogs/surfaces/layer-kinds'
import type { StepGroup } from '../../../course/draft/steps/step-groups'
import { type GuideStep, stepLayerKinds } from '../../../course/draft/steps/studio-steps'
import { convexHull } from '../../../course/geometry/convex-hull'
import { MostlyInside } from '../../../course/geometry/mostly-inside'
import type {
  LayoutDocument,
  LayoutFeature,
  LayoutLayer,
} from '../../../course/layout/layout-document'
import type { DrawKind, StepGroup as EditorStepGroup, MapTool } from '../../editor/editor-inputs'
import type { EditorDocument } from '../../editor/editor-state'
import type { PlantSpot, PlantTap } from '../trees/stored/plant-scene'
import type { ReadyCourseEditorDoc } from './course-editor-doc'

export const treeAreasLayerId = 'tree-areas'
export const rocksGroupId = 'rocks-on-the-tree-layer'

const treeAreasLayer = (areas: readonly LayoutFeature[], locked = false): LayoutLayer => ({
  id: treeAreasLayerId,
  name: 'Tree areas',
  visible: true,
  opacity: 1,
  locked,
  featureIds: areas.map(({ id }) => id),
})

export function stepFeatureIds(groups: readonly StepGroup[], stepId: string): Set<string> {
  return new Set(groups.flatMap(({ step, featureIds }) => (step === stepId ? featureIds : [])))
}

/** `own` are the shapes of the step; the others cannot be edited in it. */
export function mapStepDocument(
  { features, layers, layouts, sources }: LayoutDocument,
  step: GuideStep,
  own: ReadonlySet<string>,
  sharedShapes: ReadyCourseEditorDoc['sharedShapes'],
  areas: readonly LayoutFeature[],
): EditorDocument {
  const isEditable = (id: string) => own.has(id) && sources.get(id)?.editable === true
  const editable = features.filter(({ id }) => isEditable(id))
  const mainSurface = stepLayerKinds(step)[0]?.surfaces[0]
  const mainIds = new Set(
    editable.flatMap(({ id, surface }) => (surface === mainSurface ? [id] : [])),
  )
  const activeLayer =
    layers.find(({ featureIds }) => featureIds.some(id => mainIds.has(id))) ??
    layers.find(({ featureIds }) => featureIds.some(isEditable))
  const sharedFeatures: Record<string, string[]> = {}
  for (const { id } of features) {
    const shared = sharedShapes[sources.get(id)?.pointsId ?? '']
    if (shared) sharedFeatures[id] = shared.courses.map(({ name }) => name)
  }
  return {
    features: [...features, ...areas],
    layers: [
      ...layers.map(layer => (layer.visible ? layer : { ...layer, visible: true })),
      ...(areas.length > 0 ? [treeAreasLayer(areas)] : []),
    ],
    holeLayouts: layouts,
    lockedFeatureIds: features.flatMap(({ id }) => (isEditable(id) ? [] : id)),
    sharedFeatures,
    companions: fringesOfGreens(editable.filter(({ id }) => !sources.get(id)?.derived)),
    activeLayerId: activeLayer?.id,
  }
}

/** One round several greens stays where it is when only one of them is moved. */
function fringesOfGreens(shapes: readonly LayoutFeature[]): Map<string, string[]> {
  const greens = shapes.filter(({ surface }) => surface === 'green')
  const fringes = new Map<string, string[]>()
  for (const { id, surface, points } of shapes) {
    if (surface !== 'fringe') continue
    // Bunkers may cut into it, and leave it open on their side.
    const fringe = new MostlyInside([convexHull(points)])
    const [green, ...others] = greens.filter(one => fringe.holds(one.points))
    if (green && others.length === 0) fringes.set(green.id, [...(fringes.get(green.id) ?? []), id])
  }
  return fringes
}

/** The course as it is, to be looked at. */
export function readOnlyDocument(
  { features, layers, layouts }: LayoutDocument,
  areas: readonly LayoutFeature[],
): EditorDocument {
  const shown = [...features, ...areas]
  return {
    features: shown,
    layers: [...layers, ...(areas.length > 0 ? [treeAreasLayer(areas, true)] : [])],
    holeLayouts: layouts,
    lockedFeatureIds: shown.map(({ id }) => id),
  }
}

type TreeFacts = {
  areas: readonly LayoutFeature[]
  treeCount: number | undefined
  rockCount: number
}

/** The rows of the visibility list; trees and rocks stand on a layer of their own. */
export function visibilityGroups(
  groups: readonly StepGroup[],
  isShown: (group: StepGroup) => boolean,
  { areas, treeCount = 0, rockCount }: TreeFacts,
): EditorStepGroup[] {
  return groups.flatMap((group): EditorStepGroup[] => {
    const { id, label, featureIds, layer } = group
    const shown = isShown(group)
    if (layer !== 'trees') return [{ id, label, featureIds, shown }]
    return [
      {
        id,
        label: 'Trees',
        featureIds: [...featureIds, ...areas.map(area => area.id)],
        shown,
        count: featureIds.length + treeCount,
      },
      { id: rocksGroupId, label: 'Rocks', featureIds: [], shown, count: rockCount },
    ]
  })
}

export type PlacedKind = DrawKind & { placement?: PlantSpot['kind'] }

/** Trees can be placed in every step that shows them, and picked in their own. */
export function plantTapOf(
  { tool, kind, selectMode }: MapTool,
  isTreeStep: boolean,
): PlantTap | null {
  if (tool === 'spline') return (kind as PlacedKind | null)?.placement ?? null
  return isTreeStep && tool === 'select' && selectMode === 'click' ? 'pick' : null
}

const tree: PlacedKind = { surface: 'trees', label: 'Tree', renderType: 'point', placement: 'tree' }
export const treeAreaDrawKind: PlacedKind = {
  surface: 'trees',
  label: 'Tree area',
  renderType: 'polygon',
}
const rock: PlacedKind = {
  surface: 'rocks',
  label: 'Rock',
  renderType: 'point',
  placement: 'rock',
}

/** What a drawing tool adds to the course's trees and rocks. */
export function plantDrawnWith(kind: PlacedKind | null): PlantSpot['kind'] | 'area' | null {
  if (kind?.placement) return kind.placement
  return kind?.surface === 'trees' && kind.renderType === 'polygon' ? 'area' : null
}

export function drawKindsOf(
  kinds: readonly LayerKind[],
  ground: 'parkland' | 'desert',
  /** Trees are shown, and can be planted. */
  hasTrees: boolean,
): PlacedKind[] {
  const choices = new Map<string, PlacedKind>()
  for (const choice of kinds.flatMap(kind => drawChoicesOf(kind, ground))) {
    const key = `${choice.surface} ${choice.renderType}`
    if (!choices.has(key)) choices.set(key, choice)
  }
  const own = [...choices.values()]
  if (!hasTrees) return own
  // A tap on the map plants a tree then, and can mean nothing else.
  const outlines = own.filter(({ renderType }) => renderType !== 'point')
  return kinds.some(({ id }) => id === 'trees')
    ? [tree, treeAreaDrawKind, rock, ...outlines]
    : [...outlines, treeAreaDrawKind, tree, rock]
}
