/** Takes a document apart: what is drawn, at which level of detail, and what the ball meets. */
import type { Accessor, Document, Mesh, Node, Primitive, Skin } from '@gltf-transform/core'
import { convertPrimitiveToTriangles, uninstance } from '@gltf-transform/functions'
import { collisionMaterialOf, customAssetLimits } from '../../../course/sources/map/custom-assets'
import { gameExtrasOf } from './game-extras'
import { layOut, MaterialGatherer } from './gather-materials'
import { type Matrix, multiply } from './matrix'
import {
  joinParts,
  type MeshPart,
  normalised,
  transformPart,
  transformPoints,
  weldPart,
} from './mesh-part'
import { smoothNormals } from './smooth-normals'
import type { GivenHull, SolidModel } from './solid-model'

/** What a node's name says of it; everything below it is of the same kind. */
type Role = { level: number; isHull: boolean; surfaceType?: unknown }

/**
 * Takes one digit at the end, with or without a numbered suffix: "Rock_LOD2" and "Rock_LOD2.001"
 * are both level 2, while "Rock_LOD12" names no level.
 */
const levelName = /_LOD(\d)(\.\d+)?$/i
const hullName = /^(UCX|UBX|USP|UCP)_/i
/** Lists, strips and fans of triangles, as glTF numbers them. */
const triangleModes: number[] = [4, 5, 6]

/**
 * Walks the scene, then the further levels and hulls that the game's data lists, and brings all of
 * it into the given frame. The document is changed on the way: instances become nodes, and strips
 * and fans become plain triangles.
 */
export async function gatherModel(document: Document, frame: Matrix): Promise<SolidModel> {
  // Has to come before the walk, which would otherwise meet an instanced mesh once instead of at
  // each of its places.
  await document.transform(uninstance())
  const root = document.getRoot()
  const scene = root.getDefaultScene() ?? root.listScenes()[0]
  const materials = new MaterialGatherer()
  const notes: string[] = []
  // May have holes, since levels come in any order and some may not exist. They are closed at the
  // end: levels 0 and 2 become 0 and 1.
  const levels: MeshPart[][] = []
  const hulls: GivenHull[] = []
  let hasLinesOrPoints = false

  function addMesh(mesh: Mesh, node: Node | null, role: Role) {
    for (const primitive of mesh.listPrimitives()) {
      if (!triangleModes.includes(primitive.getMode())) {
        hasLinesOrPoints = true
        continue
      }
      // The material of a solid that nobody sees is none of the model's.
      const part = readPart(primitive, mesh, node, frame, role.isHull ? null : materials)
      if (!part) continue
      if (role.isHull) {
        // What the node or one above it says goes before what the hull's material says.
        const own = gameExtrasOf(primitive.getMaterial()).surfaceType
        hulls.push({ surfaceType: role.surfaceType ?? own, positions: part.positions })
        continue
      }
      // All parts of a material share this one choice. A surface that the material names itself
      // stays; otherwise the first node that names one decides for all of them.
      const { choice } = materials.gathered[part.material]!.material
      choice.surfaceType ??= collisionMaterialOf(role.surfaceType) ?? null
      ;(levels[role.level] ??= []).push(part)
    }
  }

  // Passes a node's role down, so an empty node called "Rock_LOD1" puts its children on level 1
  // unless they say otherwise. Below a hull everything is a hull, and nothing further down can
  // undo that.
  function visit(node: Node, above: Role) {
    const data = gameExtrasOf(node)
    const names = [node.getName(), node.getMesh()?.getName() ?? '']
    // The node's name is tried before its mesh's name. The gap in the pattern skips the whole
    // match and keeps the digit.
    const [, level] = names.map(name => levelName.exec(name)).find(Boolean) ?? []
    // A number in the game's data beats the name, and the name beats the level from above.
    const role = {
      level: typeof data.lod === 'number' ? data.lod : level ? Number(level) : above.level,
      isHull: above.isHull || data.hull === true || names.some(name => hullName.test(name)),
      surfaceType: data.surfaceType ?? above.surfaceType,
    }
    const mesh = node.getMesh()
    if (mesh) addMesh(mesh, node, role)
    for (const child of node.listChildren()) visit(child, role)
  }
  for (const node of scene?.listChildren() ?? []) visit(node, { level: 0, isHull: false })

  // Where both have the same key, the root's value replaces the scene's.
  const own = { ...gameExtrasOf(scene), ...gameExtrasOf(root) }
  const meshes = root.listMeshes()
  // A converted model lists its further levels outside the scene.
  for (const [level, entry] of listOf<{ mesh?: number }>(own.lods).entries()) {
    // Level 0 is in the scene and was met in the walk. The entry's number counts through the
    // document's meshes; one that leads nowhere is passed over.
    const mesh = level > 0 && meshes[entry?.mesh ?? -1]
    // There is no node here, so the frame alone places the mesh.
    if (mesh) addMesh(mesh, null, { level, isHull: false })
  }
  for (const { surfaceType, points } of listOf<{ surfaceType?: unknown; points?: number[] }>(
    own.hulls,
  )) {
    if (!points?.length) continue
    // The points are a flat list, three numbers to a corner, and need the same frame as the meshes
    // to fit them.
    const positions = transformPoints(Float32Array.from(points), frame)
    hulls.push({ surfaceType, positions })
  }

  if (root.listAnimations().length > 0) notes.push('Its animations are left out: it stands still.')
  if (hasLinesOrPoints) notes.push('Its lines and points are left out: only surfaces are drawn.')
  return {
    ...namesOf([own, ...(scene?.listChildren() ?? []).map(gameExtrasOf)]),
    materials: materials.gathered.map(({ material }) => material),
    levels: levels.filter(Boolean).map(joinByMaterial),
    hulls,
    notes: [...notes, ...materials.notes],
    refusals: materials.refusals,
  }
}

/**
 * This data can hold anything, so whatever is no list counts as an empty one.
 */
const listOf = <Entry>(value: unknown): Entry[] => (Array.isArray(value) ? value : [])

/**
 * Name and source are looked for in the file's own data first, then in the scene's top nodes,
 * passing over blank ones. The surface comes from the file's own data alone, and "none" counts as
 * not given.
 */
function namesOf(data: Record<string, unknown>[]) {
  const find = (key: string) =>
    data.map(one => one[key]).find(value => typeof value === 'string' && value.trim()) as
      | string
      | undefined
  const surface = collisionMaterialOf(data[0]?.surfaceType)
  const name = find('name')?.trim().slice(0, customAssetLimits.nameMaxLength)
  const sourceId = find('sourceId')
  return {
    ...(name && { name }),
    ...(sourceId && { sourceId }),
    ...(surface && surface !== 'none' && { surfaceType: surface }),
  }
}

/** One part for each material, with each corner once. */
function joinByMaterial(parts: MeshPart[]): MeshPart[] {
  // A set keeps the order of first use. A material whose triangles have all gone leaves no part on
  // this level.
  return [...new Set(parts.map(({ material }) => material))]
    .map(wanted => weldPart(joinParts(parts.filter(({ material }) => material === wanted))))
    .filter(({ indices }) => indices.length > 0)
}

/**
 * Reads one primitive in a fixed order: shape keys, then bones or the node's place, then the
 * removal of broken triangles, then normals if there are none. Without a gatherer, as for hulls,
 * the material is 0 and there are no uvs, so only the positions are of use.
 */
function readPart(
  primitive: Primitive,
  mesh: Mesh,
  node: Node | null,
  frame: Matrix,
  materials: MaterialGatherer | null,
): MeshPart | null {
  // This rewrites the primitive itself, so a mesh that several nodes share is converted only the
  // first time.
  if (primitive.getMode() !== triangleModes[0]) convertPrimitiveToTriangles(primitive)
  const stored = numbersOf(primitive.getAttribute('POSITION'))
  // Comes before the material is looked up, so that an empty primitive adds none to the model.
  if (!stored?.length) return null

  const corners = stored.length / 3
  const material = materials?.placeOf(primitive.getMaterial()) ?? 0
  const uvLayouts = materials?.gathered[material]?.uvLayouts ?? []
  // Without indices each three corners in a row form a triangle, and leftovers are dropped: 8
  // corners give 6 indices.
  const indices = Uint32Array.from(
    primitive.getIndices()?.getArray() ??
      Array.from({ length: corners - (corners % 3) }, (_, i) => i),
  )
  const part: MeshPart = {
    material,
    positions: morphed(primitive, mesh, node, stored),
    normals: numbersOf(primitive.getAttribute('NORMAL')) ?? new Float32Array(),
    uvs: uvLayouts.map(({ set, transform }) => {
      // A layout whose coordinates the mesh lacks gets zeros, because the uvs must match the
      // material's layouts place by place.
      const uvs = numbersOf(primitive.getAttribute(`TEXCOORD_${set}`))
      return uvs ? layOut(uvs, transform) : new Float32Array(corners * 2)
    }),
    colors: colorsOf(primitive.getAttribute('COLOR_0')),
    indices,
  }
  const skin = node?.getSkin()
  const placed = skin
    ? posed(part, primitive, skin, frame)
    : transformPart(part, node ? multiply(frame, node.getWorldMatrix()) : frame)
  // Checked only after placing, since a matrix can bring in values that are no numbers too, and
  // before normals are worked out from the triangles that remain.
  const sound = withoutOddCorners(placed)
  return sound.normals.length > 0 ? sound : withNormals(sound)
}

/** Leaves out triangles with a corner that is nowhere, and what else is no number becomes 0. */
function withoutOddCorners(part: MeshPart): MeshPart {
  const { positions, normals, uvs, colors, indices } = part
  for (const values of [normals, ...uvs, ...(colors ? [colors] : [])]) {
    for (let at = 0; at < values.length; at++) if (!Number.isFinite(values[at])) values[at] = 0
  }
  // An index beyond the last corner finds undefined, which is not finite, so its triangle goes as
  // well.
  const isSomewhere = (corner: number) =>
    [0, 1, 2].every(axis => Number.isFinite(positions[corner * 3 + axis]))
  // As long as it could need to be, then cut to what was kept.
  const sound = new Uint32Array(indices.length)
  let count = 0
  for (let at = 0; at < indices.length; at += 3) {
    const triangle = indices.subarray(at, at + 3)
    if (!triangle.every(isSomewhere)) continue
    sound.set(triangle, count)
    count += 3
  }
  return { ...part, indices: sound.slice(0, count) }
}

/**
 * Gives each triangle corners of its own, so that one point can have a different normal in each
 * triangle: a square of 4 corners and 6 indices gets 6 corners. Joining by material later welds
 * those that are alike.
 */
function withNormals(part: MeshPart): MeshPart {
  const { indices } = part
  const spread = (values: Float32Array, size: number) => {
    const all = new Float32Array(indices.length * size)
    for (const [index, corner] of indices.entries()) {
      for (let at = 0; at < size; at++) all[index * size + at] = values[corner * size + at]!
    }
    return all
  }
  return {
    ...part,
    positions: spread(part.positions, 3),
    normals: smoothNormals(part.positions, indices),
    uvs: part.uvs.map(uvs => spread(uvs, 2)),
    colors: part.colors && spread(part.colors, 4),
    indices: indices.map((_, index) => index),
  }
}

/** As plain numbers, whatever smaller type they are stored in. */
function numbersOf(accessor: Accessor | null): Float32Array | null {
  if (!accessor) return null
  const stored = accessor.getArray()
  // A copy, because shape keys are added into this array. Without it the document would change,
  // and a mesh used by two nodes would be morphed twice.
  if (stored instanceof Float32Array) return stored.slice()
  const size = accessor.getElementSize()
  const numbers = new Float32Array(accessor.getCount() * size)
  const element: number[] = []
  for (let index = 0; index < accessor.getCount(); index++) {
    // Reading by element also undoes normalised storage: a byte of 255 comes out as 1.
    numbers.set(accessor.getElement(index, element), index * size)
  }
  return numbers
}

/** None when all are white, which is how they are drawn without. */
function colorsOf(accessor: Accessor | null): Float32Array | null {
  const stored = numbersOf(accessor)
  // The small margin lets through white that was rounded when it was stored.
  if (!stored || stored.every(value => value >= 0.999)) return null
  if (accessor!.getElementSize() === 4) return stored
  // Three numbers to a corner become four; the alpha stays at the 1 filled in here.
  const colors = new Float32Array((stored.length / 3) * 4).fill(1)
  for (let corner = 0; corner < stored.length / 3; corner++) {
    colors.set(stored.subarray(corner * 3, corner * 3 + 3), corner * 4)
  }
  return colors
}

/** The shape that the file opens with, of those it can take. */
function morphed(
  primitive: Primitive,
  mesh: Mesh,
  node: Node | null,
  positions: Float32Array,
): Float32Array {
  // Weights on the node replace those of the mesh as a whole; the two are not mixed.
  const own = node?.getWeights() ?? []
  const weights = own.length > 0 ? own : mesh.getWeights()
  for (const [index, target] of primitive.listTargets().entries()) {
    const weight = weights[index] ?? 0
    const offsets = weight !== 0 && numbersOf(target.getAttribute('POSITION'))
    // Adds into the given array: an offset of 2 at a weight of 0.5 moves the corner by 1.
    if (offsets) for (let at = 0; at < offsets.length; at++) positions[at]! += offsets[at]! * weight
  }
  return positions
}

/** Lays the skin over its bones as they stand in the file; the node's own place plays no part. */
function posed(part: MeshPart, primitive: Primitive, skin: Skin, frame: Matrix): MeshPart {
  const joints = primitive.getAttribute('JOINTS_0')
  const weights = primitive.getAttribute('WEIGHTS_0')
  if (!joints || !weights) return transformPart(part, frame)
  const inverse = skin.getInverseBindMatrices()
  // Each matrix undoes the bone's place at binding, applies its place now, and then the frame. The
  // order of the factors matters.
  const bones = skin.listJoints().map((joint, index) => {
    const world = multiply(frame, joint.getWorldMatrix())
    return inverse ? multiply(world, inverse.getElement(index, [])) : world
  })

  const positions = part.positions.slice()
  const normals = part.normals.slice()
  const [own, shares]: number[][] = [[], []]
  for (let corner = 0; corner < positions.length / 3; corner++) {
    joints.getElement(corner, own!)
    weights.getElement(corner, shares!)
    // Shares need not add up to 1, so they are divided by their sum: 0.5 and 0.3 count as 0.625
    // and 0.375.
    const held = shares!.reduce((sum, share) => sum + share, 0) || 1
    const blend = new Array<number>(16).fill(0)
    for (const [index, share] of shares!.entries()) {
      const bone = share > 0 && bones[own![index]!]
      // A share whose number leads to no bone adds nothing.
      if (bone) for (let at = 0; at < 16; at++) blend[at]! += (bone[at]! * share) / held
    }
    const at = corner * 3
    positions.set(transformPoints(positions.subarray(at, at + 3), blend), at)
    if (normals.length > 0) {
      // The last four numbers hold the movement. With them replaced, a normal turns with the bones
      // but isn't shifted.
      const direction = [...blend.slice(0, 12), 0, 0, 0, 1]
      // Bones or frame may scale, so the length is brought back to 1.
      normals.set(normalised(transformPoints(normals.subarray(at, at + 3), direction)), at)
    }
  }
  return { ...part, positions, normals }
}
