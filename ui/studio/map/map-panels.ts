/**
 * The panels beside the map of a step, from the top. Whoever builds one adds its row, in the order
 * of the list at the end of this file.
 */
import type { ComponentType } from 'react'
import type { EditorTool } from '../../editor/editor-state'
import { CourseTreesPanel } from '../trees/course-trees-panel'
import type { TreesRocksEditor } from '../trees/trees-rocks-editor'
import type { CourseMapEditor } from './course-map-editor'

export type MapSelection = {
  ids: readonly string[]
  node: { featureId: string; pointIndex: number } | null
}

export type MapPanelProps = {
  course: CourseMapEditor
  selection: MapSelection
  tool: EditorTool
  trees: TreesRocksEditor
  previewLook(fields: Readonly<Record<string, string>>): void
}

export type MapPanel = {
  id: string
  /** The step has to edit this kind of shapes. */
  kind?: string
  /** The panel is left out otherwise. */
  isShown?(props: MapPanelProps): boolean
  Panel: ComponentType<MapPanelProps>
}

/** Nothing is selected, and nothing is about to be drawn. */
export const isIdle = ({ selection, tool }: MapPanelProps) =>
  selection.ids.length === 0 && tool === 'select'

/**
 * In this order: tree style (`trees`, nothing picked or selected), building style (`houses`),
 * course ground (`native`, idle), bunker style (`bunkers`, idle or a bunker selected), desert style
 * (`native`), ground layers (any selected ground), water bodies (`water`).
 */
export const mapPanels: readonly MapPanel[] = [
  {
    id: 'trees',
    kind: 'trees',
    isShown: ({ trees, selection }) => !trees.picked && selection.ids.length === 0,
    Panel: CourseTreesPanel,
  },
]
