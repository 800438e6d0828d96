import type { EditorTool } from '../../editor/editor-state'
import type { CourseMapEditor } from './course-map-editor'

export type MapSelection = {
  ids: readonly string[]
  node: { featureId: string; pointIndex: number } | null
}

export type MapPanelProps = {
  course: CourseMapEditor
  selection: MapSelection
  tool: EditorTool
  /** Trees or rocks are picked. */
  hasPlantPick: boolean
  previewLook(fields: Readonly<Record<string, string>>): void
}
