/** Says what a step back or forth on the map is about, as in "Undo moving a tree". */
import { type GroundSetting, isGroundSetting } from '../../catalogs/surfaces/ground-settings'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { isLayerOp } from '../changes/change-keys'
import type { MapBatchChange, RockChange, TreeChange } from '../changes/draft-change'
import type { MapBatch } from '../changes/map-history'

const anyEdit = 'your last map edit'

type Settings = ReadonlyMap<string, GroundSetting>

/** By unit, those of the course and of the draft, which an edit may have taken away since. */
export function knownSettings(
  stored: PreparedSources | undefined,
  batches: readonly MapBatch[],
): Settings {
  const added = batches.flat().filter(change => change.op === 'add')
  const units = [
    ...(stored?.units ?? []),
    ...added.map(({ unitId: id, slot, value }) => ({ id, slot, value })),
  ]
  return new Map(
    units.flatMap(({ id, slot, value }) =>
      slot === 'groundSettings' && isGroundSetting(value) ? [[id, value]] : [],
    ),
  )
}

export function mapEditWords(
  batch: MapBatch | null | undefined,
  settings: Settings,
  openings: ReadonlyMap<string, unknown> = new Map(),
): string | undefined {
  if (!batch?.length) return undefined
  if (batch.every(({ op }) => op === 'holeOrder')) return 'reordering the holes'
  if (batch.every(isLayerOp)) return layerEditWords(batch)
  const others = ['tree', 'rock', 'water', 'waterStretch', 'holeOrder']
  const edits = batch.filter(({ op }) => !others.includes(op))
  const settingOf = (edit: MapBatchChange) => ('unitId' in edit ? settings.get(edit.unitId) : null)
  // Settings go along with a shape that is deleted, and openings with one that is moved. The shape is what counts.
  const changes = edits.filter(
    edit => !settingOf(edit) && !('unitId' in edit && openings.has(edit.unitId)),
  )
  if (changes.length === 0) return settingWords(edits.flatMap(edit => settingOf(edit) ?? []))
  const has = (op: MapBatchChange['op']) => changes.some(change => change.op === op)
  const hasOnly = (op: MapBatchChange['op']) => changes.every(change => change.op === op)
  const isOne = changes.length === 1
  if (has('slots')) return 'regenerating shapes'
  if (has('add')) return has('remove') ? 'redrawing shapes' : 'drawing a shape'
  if (has('remove')) return isOne ? 'deleting a shape' : 'deleting shapes'
  if (hasOnly('points')) return `moving or reshaping ${isOne ? 'a shape' : 'shapes'}`
  if (hasOnly('unit')) return isOne ? "changing a shape's settings" : "changing shapes' settings"
  return anyEdit
}

function settingWords(settings: readonly GroundSetting[]): string {
  const shapes = new Set(settings.map(({ shape }) => shape))
  if (shapes.has(undefined)) return 'changing a course setting'
  const isName = settings.every(({ key }) => key === 'shape.name')
  if (shapes.size > 1) return isName ? 'renaming shapes' : "changing shapes' settings"
  return isName ? 'renaming a shape' : "changing a shape's settings"
}

const isPlantChange = (change: MapBatchChange): change is TreeChange | RockChange =>
  change.op === 'tree' || change.op === 'rock'

function layerEditWords(batch: MapBatch): string {
  const hasOnly = (...ops: string[]) => batch.every(({ op }) => ops.includes(op))
  if (hasOnly('water')) return 'changing a water body'
  if (hasOnly('waterStretch')) return "changing a water body's edge at a node"
  if (hasOnly('groundBlock', 'shapeSetting')) return 'your edit in the game'
  const edits = batch.filter(isPlantChange).map(({ edit }) => edit)
  return edits.length > 0 ? plantEditWords(batch, edits) : anyEdit
}

type PlantEdit = (TreeChange | RockChange)['edit']

function plantEditWords(batch: MapBatch, all: readonly PlantEdit[]): string {
  // A tree that is moved keeps its type, which is an edit of its own.
  const edits = all.filter(edit => !(edit.op === 'species' && edit.fromMix))
  const noun = batch.some(({ op }) => op === 'tree') ? 'tree' : 'rock'
  const some = edits.length === 1 ? `a ${noun}` : `${noun}s`
  const has = (...ops: PlantEdit['op'][]) => edits.some(({ op }) => ops.includes(op))
  const hasOnly = (...ops: PlantEdit['op'][]) => edits.every(({ op }) => ops.includes(op))
  if (has('fill')) return 'filling an area with trees'
  if (has('size')) return noun === 'tree' ? "changing a tree's height" : "changing a rock's size"
  if (has('add') && has('removeTraced', 'removeLaid')) {
    const added = edits.find(({ op }) => op === 'add')
    const isRetyped = !!added && 'tree' in added && !!added.tree.species
    return isRetyped ? "changing a tree's type" : `moving a ${noun}`
  }
  if (hasOnly('add')) return `adding ${some}`
  if (hasOnly('move')) return `moving a ${noun}`
  if (hasOnly('species')) return "changing a tree's type"
  if (hasOnly('remove', 'removeTraced', 'removeLaid')) return `deleting ${some}`
  return `your last ${noun} edit`
}
