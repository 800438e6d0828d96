/** The panels beside the map of a step, from the top. */
import type { ComponentType } from 'react'
import { BuildingStylePanel } from '../look/building-style-panel'
import { BunkerStylePanel } from '../look/bunker-style-panel'
import { CourseGroundPanel } from '../look/course-ground-panel'
import { DesertStylePanel } from '../look/desert-style-panel'
import { GroundLayersPanel, groundLayerPieces } from '../look/ground-layers-panel'
import { WaterBodyPanel } from '../look/water-body-panel'
import { CourseTreesPanel } from '../trees/planting/course-trees-panel'
import { UnreadPlants } from '../trees/stored/unread-plants'
import type { MapPanelProps } from './map-panel-props'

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

const hasSelected = ({ course, selection }: MapPanelProps, surface: string) =>
  course.shapes?.features.some(one => one.surface === surface && selection.ids.includes(one.id)) ??
  false

const hasDesertGround = ({ course }: MapPanelProps) =>
  course.look.ground === 'desert' ||
  (course.shapes?.features.some(({ surface }) => surface === 'desert') ?? false)

export const mapPanels: readonly MapPanel[] = [
  { id: 'unread', kind: 'trees', Panel: UnreadPlants },
  {
    id: 'trees',
    kind: 'trees',
    isShown: ({ hasPlantPick, selection }) => !hasPlantPick && selection.ids.length === 0,
    Panel: CourseTreesPanel,
  },
  { id: 'buildings', kind: 'houses', Panel: BuildingStylePanel },
  { id: 'ground', kind: 'native', isShown: isIdle, Panel: CourseGroundPanel },
  {
    id: 'bunkers',
    kind: 'bunkers',
    isShown: panel => isIdle(panel) || hasSelected(panel, 'sand'),
    Panel: BunkerStylePanel,
  },
  {
    id: 'desert',
    kind: 'native',
    isShown: panel => hasDesertGround(panel) && (isIdle(panel) || hasSelected(panel, 'desert')),
    Panel: DesertStylePanel,
  },
  {
    id: 'layers',
    isShown: ({ course, selection }) =>
      !!course.shapes && groundLayerPieces(course.shapes, selection.ids).length > 0,
    Panel: GroundLayersPanel,
  },
  { id: 'water', kind: 'water', Panel: WaterBodyPanel },
]
