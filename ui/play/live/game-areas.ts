import type { TreeEdit } from '../../../course/draft/draft-change'
import type { TreeArea } from '../../../server/types/map-layers'
import { readGameEditsTaken } from '../../draft/game-edits-log'

/**
 * Finds the area that the game means. One that was drawn there gets a new name from the server when it
 * is submitted, while the game goes on calling it by the old one: it is then the area that has a corner
 * where the game had drawn one.
 */
export function gameAreaFinder(courseId: string) {
  const submitted = new Map<string, string>()
  return (name: string, areas: readonly TreeArea[]): TreeArea | null => {
    const byId = (id: string) => areas.find(area => area.id.toLowerCase() === id.toLowerCase())
    const known = byId(submitted.get(name) ?? name)
    if (known) return known
    const drawn = new Set(cornersOf(lastDrawn(courseId, name)))
    const found = areas.find(({ polygons }) => cornersOf(polygons).some(at => drawn.has(at)))
    if (found) submitted.set(name, found.id)
    return found ?? null
  }
}

/** To a centimetre. */
const cornersOf = (polygons: TreeArea['polygons']) =>
  polygons.flat(2).map(([lon, lat]) => `${lon.toFixed(7)},${lat.toFixed(7)}`)

function lastDrawn(courseId: string, name: string): TreeArea['polygons'] {
  const edits = [...readGameEditsTaken(courseId).values()].flatMap(({ mapOps = [] }) =>
    mapOps.map(text => JSON.parse(text) as { edit?: TreeEdit }),
  )
  const last = edits.findLast(
    ({ edit }) => edit?.op === 'area' && (edit.areaId ?? edit.ref) === name && edit.polygons,
  )?.edit
  return (last?.op === 'area' && last.polygons) || []
}
