/** What a player sets on the ground and on waters. */
import {
  findGroundSetting,
  groundSettingColumns,
} from '../../course/catalogs/surfaces/ground-settings'
import type { LayerChange } from '../../course/draft/changes/draft-change'
import { groundSettingsOf } from '../../course/draft/shapes/ground-settings-of'
import { setGroundSetting } from '../../course/draft/shapes/set-ground-setting'
import { groundLayerPieces } from '../../ui/studio/look/ground-layers-panel'
import {
  clearForCourse,
  clearForShapes,
  effectiveLooks,
  newId,
  pointListsOf,
  setForShapes,
} from '../../ui/studio/look/ground-setting-edits'
import { edgeAtNode, nodeWidths, selectedWater } from '../../ui/studio/look/water-body'
import { layerChangesIn } from '../../ui/studio/map/drafted-course'
import type { Gesture } from '../gesture'
import { anything } from '../shown'
import { keyOf } from '../shown-shapes'
import { pickShape } from './shapes'

const bunkerSettings = [
  ['bunkers.style', 'revetted'],
  ['bunkers.style', 'flashed'],
  ['bunkers.style', 'desert'],
  ['bunkers.lipCm', 5],
  ['bunkers.lipCm', 30],
  ['bunkers.extraDepthM', 0.4],
] as const
const settings = [...bunkerSettings, ['paths.widthM', 2], ['desert.plantCoverPct', 3]] as const

const columnOf = (key: string) => groundSettingColumns.get(key)!.column

export const groundGestures: Record<string, Gesture> = {
  'set the ground': ({ studio, editor }, pick) => {
    const { sources } = editor.shapes()
    const [key, value] = pick(settings)
    const isSet = pick([true, true, false])
    const edits = isSet
      ? setGroundSetting(sources, key, value, newId)
      : clearForCourse(sources, key, [])
    studio.mapEdits().apply(edits)
    return { key: `the ground's ${key}`, facts: { value: isSet ? value : undefined } }
  },
  'set a bunker': (player, pick) => {
    const { shapes, sources } = player.editor.shapes()
    const one = pickShape(player, pick, ({ surface }) => surface === 'sand')
    const list = one && shapes.sources.get(one.shape.id)?.pointsId
    if (!list) return
    const [key, value] = pick(bunkerSettings)
    const isSet = pick([true, true, false])
    const edits = isSet
      ? setForShapes(sources, key, value, [list])
      : clearForShapes(sources, [key], [list])
    player.studio.mapEdits().apply(edits)
    const ofCourse = findGroundSetting(groundSettingsOf(sources), key)?.value
    const look = {
      ...effectiveLooks(sources).get(list),
      [columnOf(key)]: isSet ? value : ofCourse,
    }
    return { key: list, facts: { look } }
  },
  /** The lip of the new style takes the place of one that was set. */
  'give bunkers a style': (player, pick) => {
    const { shapes, sources } = player.editor.shapes()
    const [styleKey, lipKey] = ['bunkers.style', 'bunkers.lipCm']
    const style = pick(['revetted', 'flashed', 'grassFaced'])
    const one = pick([true, false]) && pickShape(player, pick, ({ surface }) => surface === 'sand')
    const list = one && shapes.sources.get(one.shape.id)?.pointsId
    const every = pointListsOf(shapes, ({ surface }) => surface === 'sand')
    const hasLip = !!list && effectiveLooks(sources).get(list)?.bunkerLipCm !== undefined
    const edits = list
      ? [
          ...setForShapes(sources, styleKey, style, [list]),
          ...setForShapes(sources, lipKey, null, hasLip ? [list] : []),
        ]
      : [
          ...setGroundSetting(sources, styleKey, style, newId),
          ...clearForCourse(sources, lipKey, every),
        ]
    player.studio.mapEdits().apply(edits)
  },
  'bring ground forward': (player, pick) => {
    const { shapes, sources } = player.editor.shapes()
    const one = pickShape(player, pick, ({ id }) => groundLayerPieces(shapes, [id]).length > 0)
    if (!one) return
    const pieces = groundLayerPieces(shapes, [one.shape.id])
    const layer = pick([1, -1, 2, 0])
    player.studio.mapEdits().apply(setForShapes(sources, 'ground.paintRank', layer, pieces))
  },
  'widen a stream': (player, pick) => {
    const { shapes, sources } = player.editor.shapes()
    const lineOf = (id: string) => selectedWater(shapes, sources, [id])?.line
    const one = pickShape(player, pick, ({ id }) => lineOf(id) !== undefined)
    const line = one && lineOf(one.shape.id)
    if (!line) return
    const node = pick([null, ...line.points.keys()])
    const widthM = pick([3, 4, 7, null])
    const widthsM = nodeWidths(line).map((width, index) =>
      node === null || node === index ? widthM : width,
    )
    const { id: unitId, value } = line.unit
    player.studio.mapEdits().apply([{ op: 'unit', unitId, value: { ...value, widthsM } }])
    // Without a width of its own, a node has the mapped one.
    const wide = widthsM.map((width, index) => [`width at node ${index}`, width ?? anything])
    return { key: keyOf(shapes, one.shape), facts: Object.fromEntries(wide) }
  },
  'change a water': (player, pick) => {
    const { shapes, sources } = player.editor.shapes()
    const waterOf = (id: string) => selectedWater(shapes, sources, [id])?.water
    const one = pickShape(player, pick, ({ id }) => waterOf(id)?.id !== undefined)
    const water = one && waterOf(one.shape.id)
    if (!water?.id) return
    const [field, value] = pick([
      ['hazardType', 'yellow'],
      ['hazardType', 'red'],
      ['edgeType', 'reeds'],
      ['edgeType', 'sand'],
      ['kind', 'lake'],
    ])
    const change = { op: 'water', waterId: water.id, field, value, from: water[field] ?? null }
    if (change.from === value) return
    player.studio.mapEdits().applyLayer([change as LayerChange])
    return {
      key: keyOf(shapes, one!.shape),
      facts: field === 'kind' ? {} : { [field === 'edgeType' ? 'shore all round' : field]: value },
    }
  },
  'change a shore': (player, pick) => {
    const { shapes, sources } = player.editor.shapes()
    const changes = layerChangesIn(player.studio.draft().map)
    const waterOf = (id: string) => selectedWater(shapes, sources, [id], changes)
    const one = pickShape(player, pick, ({ id }) => waterOf(id)?.water?.id !== undefined)
    const { water, shape } = (one && waterOf(one.shape.id)) ?? {}
    if (!water?.id) return
    const at = pick(one!.shape.points)!
    const side = shape === 'line' ? pick([0, 1]) : undefined
    const edge = pick(['reeds', 'rocks', 'sand', null])
    const from = edgeAtNode(water, at, side ?? 0) ?? null
    const change = { op: 'waterStretch', waterId: water.id, at, side, edge, from } as const
    if (edge && edge === from) return
    player.studio.mapEdits().applyLayer([change])
    const node = one!.shape.points.indexOf(at)
    const sides = side === undefined ? [0, 1] : [side]
    const met = sides.map(one => [`shore ${2 * node + one + 1}`, edge ?? anything])
    return { key: keyOf(shapes, one!.shape), facts: Object.fromEntries(met) }
  },
}
