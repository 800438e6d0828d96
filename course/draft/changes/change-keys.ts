/** Sorts draft changes into their families, and names each for finding it again. */
import { isSourceEdit } from '../../sources/document/apply-source-edits'
import { cardDraftKey, isCardOp } from './card-draft-keys'
import type {
  CardChange,
  DraftChange,
  LayerChange,
  MapBatchChange,
  SourceEdit,
} from './draft-change'

type AnyChange = { op: string }

const layerOps = ['tree', 'rock', 'water', 'waterStretch', 'groundBlock', 'shapeSetting']

export { isSourceEdit }

export const isLayerOp = (change: AnyChange): change is LayerChange => layerOps.includes(change.op)

export const isCardChange = (change: AnyChange): change is CardChange => isCardOp(change)

/** What the map's history keeps. */
export const isMapBatchChange = (change: AnyChange): change is MapBatchChange =>
  isSourceEdit(change) || isLayerOp(change) || change.op === 'holeOrder'

export const mapOpsOnly = (changes: readonly AnyChange[]): SourceEdit[] =>
  changes.filter(isSourceEdit)

export const layerOpsOnly = (changes: readonly AnyChange[]): LayerChange[] =>
  changes.filter(isLayerOp)

/** Two changes of the same thing share a key, whatever their values; others share none. */
export function changeKey(change: DraftChange): string {
  switch (change.op) {
    case 'field':
      return cardDraftKey(change)
    case 'look':
      return `look:${change.field}`
    case 'canvas':
    case 'surroundings':
    case 'surveyOffset':
    case 'canopyOffset':
      return change.op
    case 'overlayOffset':
      return `overlay:${change.overlay}`
    case 'layoutMove':
      return `move:${change.key}`
    case 'layoutRetag':
      return `retag:${change.key}`
    case 'layoutRemove':
      return `remove:${change.key}`
    default:
      return `${change.op}:${JSON.stringify(change)}`
  }
}

/** Of a value that a water has, all round or at a node. */
export function waterKey(change: DraftChange): string | null {
  if (change.op === 'water') return `water:${change.waterId}:${change.field}`
  if (change.op !== 'waterStretch') return null
  return `water:${change.waterId}:${change.at.join()}:${change.side ?? 0}`
}
