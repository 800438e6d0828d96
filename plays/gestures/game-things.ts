/** Buildings and objects that a player places, moves and changes in the running game. */

import { byId } from '../../course/basics/by-id'
import { meshesByStyle } from '../../course/catalogs/buildings/building-models'
import { isPlainObject } from '../../course/catalogs/json-value'
import { ringCentroid } from '../../course/geometry/canvas-geometry'
import { canvasToGame, textOf } from '../../course/live/game-edits/game-edit'
import { groundSamples } from '../../course/live/ground-grid'
import { pointsIdOf } from '../../course/sources/document/source-refs'
import { square } from '../../ui/editor/shapes.fixture'
import { newId } from '../../ui/studio/look/ground-setting-edits'
import type { Gesture } from '../gesture'
import type { Player } from '../player'
import { takeFromGame } from './game'
import { freePlace, placed } from './plants'

/** As the game names them. */
function buildingsOf({ editor }: Player) {
  const { sources } = editor.shapes()
  const lists = byId(sources.pointLists)
  return sources.units.flatMap(({ id, slot, value }) => {
    if (slot !== 'osmCtx.houseRings' || !isPlainObject(value)) return []
    const list = lists.get(pointsIdOf(value) ?? pointsIdOf(value.points) ?? '')
    if (!list) return []
    const row = isPlainObject(value.building) ? textOf(value.building.id) : undefined
    const osmRef = list.osmRef ?? textOf(value.osmRef)
    const name = row ? { buildingRow: row } : osmRef ? { osmRef } : { key: id }
    return [{ name, type: textOf(value.type) ?? 'house', at: ringCentroid(list.points) }]
  })
}

function placedOf({ editor }: Player) {
  return editor.shapes().sources.units.flatMap(({ slot, value }) => {
    if (slot !== 'osmCtx.landmarks' || !isPlainObject(value) || !isPlainObject(value.tags))
      return []
    const key = textOf(value.tags.key)
    return key ? [key] : []
  })
}

const inGame = ({ studio }: Player, at: readonly [number, number]) =>
  canvasToGame([at[0], at[1]], studio.course().doc.frame.canvasSize)

export const gameThingGestures: Record<string, Gesture> = {
  'change a building in the game': (player, pick) => {
    const one = pick(buildingsOf(player))
    if (!one) return
    const { name, type, at } = one
    const from = inGame(player, at)
    const mesh = meshesByStyle(type).flatMap(({ meshes }) => meshes)[pick([0, 1])]?.mesh
    const to = inGame(player, [at[0] + pick([6, -9]), at[1] + 4])
    return takeFromGame(
      player.studio,
      pick([
        { kind: 'houseModel', ...name, mesh: mesh ?? '' },
        { kind: 'houseModel', ...name, mesh: '' },
        { kind: 'building', op: 'move', ...name, worldLocation: to, fromWorldLocation: from },
        { kind: 'building', op: 'remove', ...name },
      ]),
    )
  },
  'put up a building in the game': (player, pick) => {
    const at = freePlace(player, pick)
    const mesh = meshesByStyle('house').flatMap(({ meshes }) => meshes)[0]?.mesh
    if (!at) return
    const footprint = square(9, [at[0] + 200, at[1] + 80]).map(corner => inGame(player, corner))
    return takeFromGame(player.studio, {
      kind: 'building',
      op: 'add',
      key: newId(),
      mesh,
      footprint,
    })
  },
  'place an object in the game': (player, pick) => {
    const [known, at] = [pick([undefined, ...placedOf(player)]), freePlace(player, pick)]
    if (!at) return
    const [key, yawDeg, scale] = [known ?? newId(), pick([30, 95]), pick([1, 1.5])]
    const edit = { kind: 'placement', key }
    if (known && pick([false, true]))
      return takeFromGame(player.studio, { ...edit, op: 'remove' }, { key, isGone: true })
    const stands = { worldLocation: inGame(player, at), yawDeg, scale }
    return takeFromGame(
      player.studio,
      { ...edit, ...stands, ...(known ? { op: 'move' } : { op: 'add', objectType: 'bench' }) },
      { key, points: placed(player, [at]), facts: { yaw: `${yawDeg}`, scale: `${scale}` } },
    )
  },
  'reshape the ground in the game': ({ studio }, pick) => {
    const [bx, by] = pick([
      [100, 120],
      [101, 120],
      [140, 90],
    ])
    const height = pick([40, -25, 0])
    const deltasCm = Array.from({ length: groundSamples ** 2 }, () => height)
    return takeFromGame(studio, { kind: 'groundBlock', bx, by, terrainId: 'survey', deltasCm })
  },
  'set the bunkers in the game': ({ studio }, pick) => {
    const [key, value] = pick([
      ['bunkers.style', 'revetted'],
      ['bunkers.lipCm', 12],
      ['bunkers.extraDepthM', 0.3],
    ])
    const outcome = { key: `the ground's ${key}`, facts: { value } }
    return takeFromGame(studio, { kind: 'groundSetting', key, value }, outcome)
  },
}
