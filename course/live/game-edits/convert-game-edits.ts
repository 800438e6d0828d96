/** Turns edits made in the running game into changes of the course's draft. */
import { isLookField, isValidLookValue } from '../../catalogs/look/course-look'
import type { TreeMixEntry } from '../../catalogs/trees/tree-mix'
import type { DraftChange, ShapeRow } from '../../draft/changes/draft-change'
import { tooManyTrees } from '../../draft/plants/tree-areas'
import { closeRing } from '../../geometry/canvas-geometry'
import { canvasProjectorOf, canvasUnprojectorOf } from '../../sources/trace/canvas-datum'
import {
  type CanvasBlock,
  canvasBlockKey,
  canvasBlocksToGridBlocks,
  checkGameGroundBlock,
  isFlatBlock,
  sameGroundBlock,
} from '../ground-grid'
import { shapeRowKey } from '../live-layout'
import {
  type BunkerSettingValues,
  bunkerSettingChanges,
  checkGroundSetting,
  clearedSetting,
  courseBunkerSettingChanges,
  isGameSettingKey,
  withBunkerSetting,
} from './bunker-settings'
import { type GameEditContext, mapNotOpen, refuse, type Taken } from './edit-context'
import {
  canvasPlace,
  type GameEdit,
  GameEditError,
  gameAreaId,
  gameAreaRef,
  neededNumber,
  textOf,
  UnreadableGameEdit,
} from './game-edit'
import {
  buildingChanges,
  houseModelChanges,
  landmarkChanges,
  placementChanges,
} from './placed-things'
import { plantChanges } from './trees-and-rocks'

export type DroppedEdit = { seq: number; reason: string }

export type ConvertedEdits = {
  changes: DraftChange[]
  dropped: DroppedEdit[]
  /** For each change the edits that made it. */
  madeBy: number[][]
}

type BunkerEdits = { values: BunkerSettingValues; seqs: number[] }

/** What the edits of one run add up to, or need to know of one another. */
type Run = {
  context: GameEditContext
  looks: Map<string, string>
  shapeSettings: Map<string, string>
  ground: { blocks: Map<string, CanvasBlock>; terrainId: string | null; seqs: number[] }
  courseBunkers: BunkerEdits
  bunkers: Map<string, BunkerEdits>
}

export function convertGameEdits(
  edits: readonly GameEdit[],
  context: GameEditContext,
): ConvertedEdits {
  const converted: ConvertedEdits = { changes: [], dropped: [], madeBy: [] }
  const add = (changes: readonly DraftChange[], seqs: number[]) => {
    converted.changes.push(...changes)
    converted.madeBy.push(...changes.map(() => seqs))
  }
  const run: Run = {
    context,
    looks: new Map(),
    shapeSettings: new Map(),
    ground: { blocks: new Map(), terrainId: context.ground?.terrainId ?? null, seqs: [] },
    courseBunkers: { values: new Map(), seqs: [] },
    bunkers: new Map(),
  }
  for (const edit of edits) {
    const taken = convertEdit(edit, run)
    if (Array.isArray(taken)) add(taken, [edit.seq])
    else converted.dropped.push({ seq: edit.seq, reason: taken.refused })
  }

  add(groundChanges(run), run.ground.seqs)
  const { sources, newId } = context
  if (sources) {
    const { values, seqs } = run.courseBunkers
    add(courseBunkerSettingChanges(sources, values, newId), seqs)
    const byList = new Map([...run.bunkers].map(([list, { values }]) => [list, values]))
    for (const { list, changes } of bunkerSettingChanges(sources, byList, newId)) {
      add(changes, run.bunkers.get(list)!.seqs)
    }
  }
  return converted
}

type Converter = (edit: GameEdit, run: Run) => Taken

const unreadable = "Greenloft couldn't read that edit"

/** An edit that can't be read is dropped alone: tried again and again, it would hold up the rest. */
function convertEdit(edit: GameEdit, run: Run): Taken {
  try {
    return converters.get(edit.kind)?.(edit, run) ?? []
  } catch (error) {
    if (error instanceof GameEditError) return refuse(error.message)
    if (!(error instanceof UnreadableGameEdit)) console.error('gameEdits:', error)
    return refuse(unreadable)
  }
}

const plants: Converter = (edit, { context }) => plantChanges(edit, context)

const converters: ReadonlyMap<string, Converter> = new Map<string, Converter>([
  ['moveElement', moveElement],
  ['courseLook', courseLook],
  [
    'houseModel',
    (edit, { context: { sources } }) => (sources ? houseModelChanges(sources, edit) : mapNotOpen),
  ],
  ['treeArea', treeArea],
  ['treeAreaRemove', treeAreaRemove],
  ['groundBlock', groundBlock],
  ['shapeSetting', shapeSetting],
  ['groundSetting', groundSetting],
  ['placement', (edit, { context }) => placementChanges(edit, context)],
  ['building', (edit, { context }) => buildingChanges(edit, context)],
  ['landmark', (edit, { context }) => landmarkChanges(edit, context)],
  ['add', plants],
  ['move', plants],
  ['remove', plants],
  ['overlong', () => refuse(unreadable)],
])

function moveElement(edit: GameEdit, { context }: Run): Taken {
  const elementKey = textOf(edit.elementKey) ?? ''
  const element = context.elementOf(elementKey)
  if (!element) return refuse('That tee, aim point or pin is no longer on the course')
  const place = canvasPlace([edit.canvasX, edit.canvasY])
  const [lon, lat] = canvasUnprojectorOf(context.projection)(...place)
  const { key, kind, label, holeNumber, at } = element
  return [
    {
      op: 'layoutMove',
      key: key || elementKey,
      kind,
      label,
      holeNumber,
      to: { lon, lat },
      from: at,
    },
  ]
}

function courseLook({ field, value }: GameEdit, { context, looks }: Run): Taken {
  if (!isLookField(field) || !isValidLookValue(field, value)) {
    return refuse(`${field} does not take ${value}`)
  }
  const from = looks.get(field) ?? context.lookOf(field)
  looks.set(field, value)
  return [{ op: 'look', field, value, from }]
}

function treeArea(edit: GameEdit, { context }: Run): Taken {
  const { mix, polygons } = edit
  const ref = textOf(edit.ref)
  const areaId = textOf(edit.areaId) && gameAreaId(edit.areaId)
  const area = areaId ? context.areaOf(areaId) : null
  const toLonLat = canvasUnprojectorOf(context.projection)
  const listOf = (value: unknown): unknown[] => {
    if (!Array.isArray(value)) throw new UnreadableGameEdit('a polygon is missing')
    return value
  }
  const lonLatRings = (polygon: unknown) =>
    listOf(polygon).map(ring => closeRing(listOf(ring).map(at => toLonLat(...canvasPlace(at)))))
  const spacingM = neededNumber(edit.spacingM)
  const drawn = Array.isArray(polygons) ? polygons.map(lonLatRings) : null
  const outlines = drawn ?? area?.polygons
  if (!outlines) return noSuchArea
  const refusal = tooManyTrees(outlines, spacingM)
  if (refusal) return refuse(refusal)
  return [
    {
      op: 'tree',
      edit: {
        op: 'area',
        ...(ref && { ref: context.areaRefFor(gameAreaRef(ref)) }),
        areaId: area?.id ?? areaId,
        spacingM,
        mix: parseMixText(mix),
        ...(drawn && { polygons: drawn }),
        // The trees that stand there go, and the game doesn't say where that is.
        ...(area && { was: area.polygons }),
      },
    },
  ]
}

function treeAreaRemove(edit: GameEdit, { context }: Run): Taken {
  const area = context.areaOf(gameAreaId(edit.areaId))
  if (!area) return noSuchArea
  return [{ op: 'tree', edit: { op: 'areaRemove', areaId: area.id, was: area.polygons } }]
}

const noSuchArea = refuse("That area of trees isn't one of the map's any more")

function parseMixText(text: unknown): TreeMixEntry[] | null {
  const [, body] = /^mix:([\s\S]*)$/.exec(String(text ?? '')) ?? []
  const entries = (body ?? '').split(',').flatMap(entry => {
    const [species = '', share = ''] = entry.split('=')
    const weight = Number(share)
    return species.trim() && Number.isFinite(weight) && weight > 0
      ? [{ species: species.trim(), weight }]
      : []
  })
  return entries.length > 0 ? entries : null
}

function groundBlock(edit: GameEdit, { context, ground }: Run): Taken {
  const refusal = checkGameGroundBlock(edit)
  if (refusal) return refuse(refusal)
  if (!context.ground) return refuse("The course's ground isn't open yet")
  const { bx, by, deltasCm, terrainId } = edit as GameEdit & CanvasBlock & { terrainId: string }
  if (context.ground.terrainId && context.ground.terrainId !== terrainId) {
    return refuse('That ground was reshaped on another survey of the course')
  }
  const block = { bx, by, deltasCm: isFlatBlock(deltasCm) ? [] : deltasCm }
  const key = canvasBlockKey(block)
  ground.terrainId ??= terrainId
  ground.blocks.set(key, block)
  ground.seqs.push(edit.seq)
  if (block.deltasCm.length > 0) context.ground.field.set(key, block)
  else context.ground.field.delete(key)
  return []
}

function groundChanges({ context, ground }: Run): DraftChange[] {
  const { ground: known, projection } = context
  if (!known || !ground.terrainId || ground.blocks.size === 0) return []
  return canvasBlocksToGridBlocks(
    ground.blocks.values(),
    known.field.values(),
    ground.terrainId,
    canvasUnprojectorOf(projection),
    canvasProjectorOf(projection, false),
  ).flatMap(({ row, col, terrainId, deltasCm }): DraftChange[] => {
    if (sameGroundBlock(deltasCm, known.blockOf(row, col) ?? [])) return []
    const from = known.storedOf(row, col)
    return [
      {
        op: 'groundBlock',
        row,
        col,
        terrainId,
        deltasCm: [...deltasCm],
        from: from && [...from],
      },
    ]
  })
}

const shapeAttributes = ['data-dig-profile', 'data-flatten', 'data-smooth', 'data-tree-spacing-cm']
const longestSetting = 4000

export function checkShapeSetting(attribute: unknown, value: unknown): string | null {
  if (!shapeAttributes.includes(attribute as string)) return `${attribute} is not a shape setting`
  if (typeof value !== 'string' || !value || value.length > longestSetting) {
    return 'A shape setting needs a value'
  }
  if (attribute === 'data-tree-spacing-cm') {
    const spacingCm = Number(value)
    return spacingCm >= 50 && spacingCm <= 100_000 ? null : 'Tree spacing must be 50 to 100000 cm'
  }
  return isJsonObject(value) ? null : `${attribute} must be a JSON object`
}

function isJsonObject(text: string): boolean {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null && !Array.isArray(value)
  } catch {
    return false
  }
}

const shapeIdsOf = ({ shapeIds }: GameEdit) =>
  Array.isArray(shapeIds) ? shapeIds.filter(id => typeof id === 'string') : []

function shapeSetting(edit: GameEdit, { context, shapeSettings }: Run): Taken {
  const { attribute, value } = edit as GameEdit & { attribute: string; value: string }
  const refusal = checkShapeSetting(attribute, value)
  if (refusal) return refuse(refusal)
  const rows = new Map<string, ShapeRow>()
  for (const id of shapeIdsOf(edit)) {
    const row = context.rowOfShape(id)
    if (row?.id || row?.ref) rows.set(shapeRowKey(row), row)
  }
  if (rows.size === 0) {
    return refuse("That shape is not one of the map's, so it takes no setting")
  }
  return [...rows].map(([rowKey, row]) => {
    const key = `${rowKey} ${attribute}`
    const from = shapeSettings.get(key) ?? context.settingOf?.(row, attribute)
    shapeSettings.set(key, value)
    return { op: 'shapeSetting', row, attribute, value, ...(from !== undefined && { from }) }
  })
}

function groundSetting(edit: GameEdit, { context, courseBunkers, bunkers }: Run): Taken {
  const { key, value = null, seq } = edit
  const isForShapes = Array.isArray(edit.shapeIds) && edit.shapeIds.length > 0
  const isCleared = isForShapes && value === null && isGameSettingKey(key)
  const refusal = isCleared ? null : checkGroundSetting(key, value)
  if (refusal || !isGameSettingKey(key)) return refuse(refusal ?? '')
  if (!context.sources) return mapNotOpen
  const setting = value as string | number | null

  if (!isForShapes) {
    withBunkerSetting(courseBunkers.values, key, setting)
    courseBunkers.seqs.push(seq)
    return []
  }
  const lists = new Set(shapeIdsOf(edit).flatMap(id => context.listOfShape(id) ?? []))
  if (lists.size === 0) {
    return refuse("That bunker isn't one of the map's, so it takes no setting of its own")
  }
  for (const list of lists) {
    const taken: BunkerEdits = bunkers.get(list) ?? { values: new Map(), seqs: [] }
    bunkers.set(list, taken)
    withBunkerSetting(taken.values, key, isCleared ? clearedSetting : setting)
    taken.seqs.push(seq)
  }
  return []
}
