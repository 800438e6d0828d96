/**
 * A house stands in the scenery as a placed model until a player changes it. Then the layout draws
 * it, with the model that it had, and the scenery leaves it out.
 */
import { addTo } from '../basics/add-to'
import type { Frame } from '../geometry/frame'
import type { LayoutDocument, LayoutFeature } from '../layout/layout-document'
import { projectScenery, type StoredScenery } from '../sources/map/scenery'
import { writeSceneryFile } from './scenery-file'

type Shapes = Pick<LayoutDocument, 'features'> | null | undefined

/** The game builds such a house itself. */
const builtByTheGame = '@built'

const rowOf = ({ surface, buildingRow }: LayoutFeature) =>
  surface === 'houses' ? buildingRow?.id : undefined

/** A building of several parts has an outline for each. */
function housesByRow(shapes: Shapes) {
  const houses = new Map<string, LayoutFeature[]>()
  for (const shape of shapes?.features ?? []) {
    const row = rowOf(shape)
    if (!row) continue
    addTo(houses, row, shape)
  }
  return houses
}

/** Building rows whose house is gone or has another outline. */
export function changedHouseRows({
  current,
  stored,
  base,
}: {
  current: Shapes
  stored: Shapes
  base: Shapes
}): Set<string> {
  const reference = base ?? stored
  const changed = new Set<string>()
  if (!current || !reference) return changed
  const houses = housesByRow(current)
  for (const shape of reference.features) {
    const row = rowOf(shape)
    if (!row) continue
    if (!houses.get(row)?.some(house => samePoints(house, shape))) changed.add(row)
  }
  return changed
}

const samePoints = (a: LayoutFeature, b: LayoutFeature) =>
  a.points === b.points ||
  (a.points.length === b.points.length && JSON.stringify(a.points) === JSON.stringify(b.points))

export function adoptPlacementMeshes(
  features: readonly LayoutFeature[],
  changed: ReadonlySet<string>,
  scenery: StoredScenery | null | undefined,
): readonly LayoutFeature[] {
  if (!scenery || changed.size === 0) return features
  const meshes = new Map<string, string>()
  for (const { buildingRow, mesh } of scenery.placements) {
    if (changed.has(buildingRow) && mesh !== builtByTheGame) meshes.set(buildingRow, mesh)
  }
  return features.map(shape => {
    const houseMesh = !shape.houseMesh && meshes.get(rowOf(shape) ?? '')
    return houseMesh ? { ...shape, houseMesh } : shape
  })
}

/** Nothing without scenery. */
export function buildSceneryFile(
  scenery: StoredScenery | null | undefined,
  changed: ReadonlySet<string>,
  frame: Frame,
  features: readonly LayoutFeature[],
): Uint8Array | null {
  if (!scenery) return null
  const changedRefs = new Set([...changed].map(row => `house:${row}`))
  const unmodelled = new Map<string, LayoutFeature>()
  for (const shape of features) {
    const row = rowOf(shape)
    if (row && !shape.houseMesh) unmodelled.set(row, shape)
  }
  const kept = projectScenery(
    {
      pieces: scenery.pieces.filter(({ ref }) => !changedRefs.has(ref)),
      shapes: scenery.shapes.filter(({ ref }) => !changedRefs.has(ref)),
      placements: scenery.placements.flatMap(placement => {
        const house = unmodelled.get(placement.buildingRow)
        return house && !changed.has(placement.buildingRow)
          ? [{ ...placement, ref: house.osmRef ?? '' }]
          : []
      }),
    },
    frame,
  )
  return writeSceneryFile(kept, frame.canvasSize)
}
