/**
 * Gives instances that are tilted or lifted alike an asset of their own, made in that position. The asset itself
 * can only be turned about its upright axis and scaled where it stands.
 */
import type { AssetManifest, ListedActor, PlacedInstance } from './asset-manifest'

export type MeshVariant = {
  key: string
  mesh: AssetManifest['meshes'][number]
  /** Moves the mesh's geometry, as the converter takes it; null when it stands as it was made. */
  bake: number[] | null
  instances: PlacedInstance[]
}

/** How many assets and placements the conversion may still have. */
export type Room = { assets: number; placements: number }

const turnStep = 0.01
const liftStep = 0.05

export const roundToStep = (value: number, step: number) => Math.round(value / step) * step

/** Before scaling, since the scale is applied to the asset afterwards. */
const ownLift = ({ liftM, scale }: PlacedInstance) =>
  roundToStep((liftM ?? 0) / (scale || 1), liftStep)

export function meshVariantKey(instance: PlacedInstance): string {
  const { mesh, residual, liftM } = instance
  const turn = residual?.map(value => twoDecimals(roundToStep(value, turnStep))).join(',') ?? ''
  return [mesh, turn, liftM ? twoDecimals(ownLift(instance)) : ''].join('|')
}

/** Without the -0.00 that small negative numbers are written as. */
const twoDecimals = (value: number) => value.toFixed(2).replace(/^-(0\.00)$/, '$1')

/** The second and third axes of the two programs are exchanged. */
const axisOf = [0, 2, 1]
const noTurn = [1, 0, 0, 0, 1, 0, 0, 0, 1]

/** Column by column; null when there is nothing to move. The lift is in metres. */
export function bakeMatrix(
  residual: number[] | null | undefined,
  lift: number,
  scale: number,
): number[] | null {
  if (!residual && lift === 0) return null
  const turn = residual ?? noTurn
  const matrix = new Array<number>(16).fill(0)
  for (const column of [0, 1, 2]) {
    for (const row of [0, 1, 2]) {
      matrix[column * 4 + row] = turn[axisOf[column]! * 3 + axisOf[row]!]!
    }
  }
  matrix[13] = lift / (scale || 1)
  matrix[15] = 1
  return matrix
}

/** The variants that most instances share come first, and get the room there is. */
export function planMeshVariants(manifest: AssetManifest, room: Room) {
  const meshes = new Map(manifest.meshes.map(mesh => [mesh.id, mesh]))
  const found = new Map<string, MeshVariant>()
  for (const instance of manifest.instances) {
    const mesh = meshes.get(instance.mesh)
    if (!mesh) continue
    const key = meshVariantKey(instance)
    const variant = found.get(key) ?? { key, mesh, bake: bakeOf(instance), instances: [] }
    variant.instances.push(instance)
    found.set(key, variant)
  }
  const ordered = [...found.values()].sort(
    (a, b) => b.instances.length - a.instances.length || (a.key < b.key ? -1 : 1),
  )

  const variants: MeshVariant[] = []
  const over: ListedActor[] = []
  let placements = 0
  for (const variant of ordered) {
    const after = placements + variant.instances.length
    if (variants.length >= room.assets) over.push(...overAllowanceActors(variant, 'assets'))
    else if (after > room.placements) over.push(...overAllowanceActors(variant, 'placements'))
    else {
      variants.push(variant)
      placements = after
    }
  }
  return { variants, over }
}

function bakeOf(instance: PlacedInstance): number[] | null {
  const scale = instance.scale || 1
  const residual = instance.residual?.map(value => roundToStep(value, turnStep))
  return bakeMatrix(residual, ownLift(instance) * scale, scale)
}

export const overAllowanceActors = (variant: MeshVariant, what: keyof Room): ListedActor[] =>
  listActors(
    variant,
    'overAllowance',
    `its mesh ${variant.mesh.name} is past the conversion's allowance of ${what}`,
  )

/** Each actor once, however many of its meshes are concerned. */
export const listActors = (
  { instances }: MeshVariant,
  kind: ListedActor['kind'],
  why: string,
): ListedActor[] =>
  [...new Set(instances.map(({ actor }) => actor))].map(actor => ({ actor, class: '', kind, why }))
