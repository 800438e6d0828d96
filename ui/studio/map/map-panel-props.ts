import type { LayerKind } from '../../../course/catalogs/surfaces/layer-kinds'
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
  /** Trees and rocks are shown. */
  hasTreeLayer: boolean
  /** What the step edits. */
  kinds: readonly LayerKind[]
  /** Why the latest edit wasn't taken. */
  refusal: string | null
  previewLook(fields: Readonly<Record<string, string>>): void
}
