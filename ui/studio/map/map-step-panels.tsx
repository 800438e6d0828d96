import type { ReactNode } from 'react'
import type { LayerKind } from '../../../course/catalogs/surfaces/layer-kinds'
import { Notice } from '../../kit/notice'
import { PlantingNotes } from '../trees/planting/planting-notes'
import { SelectedTreeArea } from '../trees/planting/tree-area-card'
import { isTreeAreaShapeId } from '../trees/stored/drawn-tree-areas'
import type { MapPanelProps } from './map-panel-props'
import { mapPanels } from './map-panels'

type StepPanels = MapPanelProps & {
  kinds: readonly LayerKind[]
  hasTreeLayer: boolean
  refusal: string | null
}

/**
 * What the sidebar of a step's map tells above the editor's own panels. Null where that is nothing: the editor is drawn
 * again for each new element.
 */
export function mapStepPanels({ kinds, hasTreeLayer, refusal, ...panel }: StepPanels): ReactNode {
  const hasKind = (id: string) => kinds.some(kind => kind.id === id)
  const hasTrees = hasKind('trees')
  const { ids } = panel.selection
  const hasArea = hasTrees && ids.some(isTreeAreaShapeId)
  // The step of the trees has these among its panels.
  const hasPlantingNotes = !hasTrees && hasTreeLayer
  const panels = mapPanels.filter(
    ({ kind, isShown }) => (!kind || hasKind(kind)) && (isShown?.(panel) ?? true),
  )
  if (!refusal && !hasArea && !hasPlantingNotes && panels.length === 0) return null
  return (
    <>
      {refusal && <Notice tone="danger">{refusal}</Notice>}
      {hasArea && <SelectedTreeArea selectedIds={ids} />}
      {hasPlantingNotes && <PlantingNotes />}
      {panels.map(({ id, Panel }) => (
        <Panel key={id} {...panel} />
      ))}
    </>
  )
}
