/** The panels beside the map of a step, from the top. */
import { type ComponentType, createContext, use } from 'react'
import { Notice } from '../../kit/notice'
import { BuildingStylePanel } from '../look/building-style-panel'
import { BunkerStylePanel } from '../look/bunker-style-panel'
import { CourseGroundPanel } from '../look/course-ground-panel'
import { DesertStylePanel } from '../look/desert-style-panel'
import { GroundLayersPanel, groundLayerPieces } from '../look/ground-layers-panel'
import { WaterBodyPanel } from '../look/water-body-panel'
import { CourseTreesPanel } from '../trees/planting/course-trees-panel'
import { PlantingNotes } from '../trees/planting/planting-notes'
import { SelectedTreeArea } from '../trees/planting/tree-area-card'
import { UnreadPlants } from '../trees/stored/unread-plants'
import type { MapPanelProps } from './map-panel-props'

type MapPanel = {
  id: string
  /** The step has to edit this kind of shapes. */
  kind?: string
  /** The panel is left out otherwise. */
  isShown?(props: MapPanelProps): boolean
  Panel: ComponentType<MapPanelProps>
}

/** Nothing is selected, and nothing is about to be drawn. */
const isIdle = ({ selection, tool }: MapPanelProps) =>
  selection.ids.length === 0 && tool === 'select'

const hasKind = ({ kinds }: MapPanelProps, id: string) => kinds.some(kind => kind.id === id)

const hasSelected = ({ course, selection }: MapPanelProps, surface: string) =>
  course.shapes?.features.some(one => one.surface === surface && selection.ids.includes(one.id)) ??
  false

const hasDesertGround = ({ course }: MapPanelProps) =>
  course.look.ground === 'desert' ||
  (course.shapes?.features.some(({ surface }) => surface === 'desert') ?? false)

const mapPanels: readonly MapPanel[] = [
  {
    id: 'refusal',
    Panel: ({ refusal }) => refusal && <Notice tone="danger">{refusal}</Notice>,
  },
  { id: 'tree area', kind: 'trees', Panel: SelectedTreeArea },
  {
    id: 'planting',
    // The step of the trees has these among its panels.
    isShown: panel => panel.hasTreeLayer && !hasKind(panel, 'trees'),
    Panel: PlantingNotes,
  },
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

export const MapPanelContext = createContext<MapPanelProps | null>(null)

/** Takes its props from the context: the whole editor is drawn again when it is given another element. */
export function MapPanels() {
  const panel = use(MapPanelContext)!
  return mapPanels
    .filter(({ kind, isShown }) => (!kind || hasKind(panel, kind)) && (isShown?.(panel) ?? true))
    .map(({ id, Panel }) => <Panel key={id} {...panel} />)
}
