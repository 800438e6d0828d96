/** The trees and rocks of a map step: what the step asks of their editor, and what it gets. */
import type { ReactNode } from 'react'
import type { TurfTest } from '../../../course/catalogs/surfaces/turf-test'
import type { TreeMixEntry } from '../../../course/catalogs/trees/tree-mix'
import type { LayerChange } from '../../../course/draft/draft-change'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/records'
import type {
  LayerPick,
  MapLayerInput,
  MapTool,
  RegionOperation,
  SelectionRegion,
} from '../../editor/editor-inputs'
import type { CourseMapEditor } from '../map/course-map-editor'
import type { PlantSpot, PlantTap } from './plant-scene'

export type TreesRocksOptions = {
  /** What a tap with a tool of the map does; null leaves it to the map. Keep it the same. */
  tapWith?: (tool: MapTool) => PlantTap | null
  /** The player places one with each tap. */
  placing?: PlantSpot['kind']
  /** The player draws areas that are filled with trees. */
  filling?: boolean
  treeMix?: readonly TreeMixEntry[]
  onTurf?: TurfTest | null
  draft?: readonly LayerChange[]
  onEdit?: CourseMapEditor['applyLayer']
  onDrop?: CourseMapEditor['dropLayer']
  newRef?: CourseMapEditor['newRef']
  countSpecies?: boolean
  /** The course stores its own trees, in place of the shared ones. */
  ownTrees?: boolean
  hidden?: { trees: boolean; rocks: boolean }
}

export type TreesRocksEditor = {
  rockCount: number
  /** Missing without a frame; nothing of the rest does anything then. */
  layer?: (view: MapLayerInput) => ReactNode
  panel: ReactNode
  drawOptions: ReactNode
  filter: ReactNode
  species: ReactNode
  pick: LayerPick | null
  areaCard(selectedIds: readonly string[]): ReactNode
  /** At least one tree or rock is picked. */
  picked: boolean
  deselect(): void
  /** Fills an outline on the canvas with trees. */
  fillArea(points: readonly Point[]): void
  /** Keep the same list while no area changes. */
  areaShapes: readonly LayoutFeature[]
  areaOf(shapeId: string): { origin: string; title: string | null } | null
  renameArea(shapeId: string, title: string): void
  editAreas(changed: readonly LayoutFeature[], removedIds: readonly string[]): void
  selectIn(region: SelectionRegion, operation: RegionOperation): number
}

const nothing = () => {}

export const withoutFrame: TreesRocksEditor = {
  rockCount: 0,
  panel: null,
  drawOptions: null,
  filter: null,
  species: null,
  pick: null,
  areaCard: () => null,
  picked: false,
  deselect: nothing,
  fillArea: nothing,
  areaShapes: [],
  areaOf: () => null,
  renameArea: nothing,
  editAreas: nothing,
  selectIn: () => 0,
}
