import type { TreeEdit } from '../../../course/draft/changes/draft-change'
import { newNumber } from '../../../course/draft/changes/new-number'
import type { TreeArea } from '../../../server/types/map-layers'
import { readGameEditsTaken } from '../../draft/game-edits-log'

/** Finds the areas of trees that the game means by its own names for them. */
export function gameAreas(courseId: string) {
  const submitted = new Map<string, string>()
  return {
    /**
     * One that was drawn there gets a new name from the server when it is submitted, while the game goes
     * on calling it by the old one: it is then the area that has a corner where the game had drawn one.
     */
    find(name: string, areas: readonly TreeArea[]): TreeArea | null {
      const byId = (id: string) => areas.find(area => area.id.toLowerCase() === id.toLowerCase())
      const last = lastDrawn(courseId, name)
      const known = byId(submitted.get(name) ?? (last && draftName(last)) ?? name)
      if (known) return known
      const drawn = new Set(cornersOf(last?.polygons ?? []))
      const found = areas.find(({ polygons }) => cornersOf(polygons).some(at => drawn.has(at)))
      if (found) submitted.set(name, found.id)
      return found ?? null
    },

    /**
     * What the draft is to call an area that the game draws in a run of edits that begins with `first`.
     * A game that was started again may use a name anew, as may one on the player's other machine.
     */
    nameFor(name: string, first: number): string {
      const own = lastDrawn(courseId, name, first)
      return (own && draftName(own)) ?? `${name}~${newNumber()}`
    },
  }
}

/** To a centimetre. */
const cornersOf = (polygons: TreeArea['polygons']) =>
  polygons.flat(2).map(([lon, lat]) => `${lon.toFixed(7)},${lat.toFixed(7)}`)

type AreaEdit = Extract<TreeEdit, { op: 'area' }>

const draftName = ({ areaId, ref }: AreaEdit) => areaId ?? ref

const nameInGame = (edit: AreaEdit) => draftName(edit)?.replace(/~\d+$/, '')

/** The log begins anew with each start of the game, at its first edit. */
function lastDrawn(courseId: string, name: string, before = Number.POSITIVE_INFINITY) {
  return [...readGameEditsTaken(courseId).values()]
    .filter(({ seq }) => seq < before)
    .flatMap(({ mapOps = [] }) =>
      mapOps.map(text => (JSON.parse(text) as { edit?: TreeEdit }).edit),
    )
    .filter(edit => edit?.op === 'area')
    .findLast(edit => edit.polygons && nameInGame(edit) === name)
}
