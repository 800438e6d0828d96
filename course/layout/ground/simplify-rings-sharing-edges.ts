import { cleanRing } from '../../geometry/clean-ring'
import type { Point, Ring } from '../../geometry/point'
import { simplifyLine, simplifyRing } from '../../geometry/simplify-line'
import { edgeKey, pointKey, runsBetween } from '../shared-edges'

/** The rings that hold a point or an edge, in ascending order. */
type Owners = number[]

/**
 * Simplifies many rings so that a border which several of them hold keeps the same points in
 * each. A border ends where the set of rings holding it changes.
 */
export function simplifyRingsSharingEdges(
  rings: readonly (readonly Point[])[],
  tolerance: number,
): Ring[] {
  const cleaned = rings.map(ring => cleanRing(ring))
  const ringKeys = cleaned.map(ring => ring.map(pointKey))
  const owners = new Map<string, Owners>()
  const addOwner = (key: string, ring: number) => {
    const known = owners.get(key)
    if (!known) owners.set(key, [ring])
    else if (known.at(-1) !== ring) known.push(ring)
  }
  for (const [ring, keys] of ringKeys.entries()) {
    if (keys.length < 3) continue
    for (const [index, key] of keys.entries()) {
      addOwner(key, ring)
      addOwner(edgeKey(key, keys[(index + 1) % keys.length]!), ring)
    }
  }

  return cleaned.map((ring, ringIndex) => {
    if (ring.length <= 3) return ring
    const keys = ringKeys[ringIndex]!
    const pointOwners = keys.map(key => owners.get(key)!)
    const edgeOwners = keys.map(
      (key, index) => owners.get(edgeKey(key, keys[(index + 1) % keys.length]!))!,
    )
    if (pointOwners.every(isAlone) && edgeOwners.every(isAlone)) {
      return simplifyRing(ring, tolerance)
    }
    const breaks = [...ring.keys()].filter(
      index =>
        !sameOwners(pointOwners[index]!, edgeOwners.at(index - 1)!) ||
        !sameOwners(pointOwners[index]!, edgeOwners[index]!),
    )
    const simplified =
      breaks.length === 0
        ? simplifyWholeBorder(ring, keys, tolerance)
        : runsBetween(ring, breaks).flatMap(run => simplifyRun(run, tolerance).slice(0, -1))
    return simplified.length >= 3 ? simplified : ring
  })
}

const isAlone = (owners: Owners) => owners.length === 1

function sameOwners(a: Owners, b: Owners): boolean {
  return a.length === b.length && a.every((ring, index) => ring === b[index])
}

// Rings that are the same all the way round may start anywhere and run either way, so the walk
// begins at one agreed point and takes one agreed direction.
function simplifyWholeBorder(ring: Ring, keys: string[], tolerance: number): Ring {
  let start = 0
  for (const [index, key] of keys.entries()) if (key < keys[start]!) start = index
  const forward = keys[(start + 1) % keys.length]! <= keys.at(start - 1)!
  const walk = [...ring.slice(start), ...ring.slice(0, start)]
  if (!forward) turnAround(walk)
  const simplified = simplifyLine([...walk, walk[0]!], tolerance).slice(0, -1)
  if (!forward) turnAround(simplified)
  return simplified
}

/** Reverses the ring in place; its first point stays first. */
function turnAround(ring: Ring): void {
  ring.push(...ring.splice(1).reverse())
}

function simplifyRun(run: Point[], tolerance: number): Point[] {
  if (pointKey(run[0]!) <= pointKey(run.at(-1)!)) return simplifyLine(run, tolerance)
  return simplifyLine(run.toReversed(), tolerance).reverse()
}
