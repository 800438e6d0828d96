/** The way from picked files to an asset. It runs beside the page, in a worker. */
import { type CollisionSurface, customAssetLimits } from '../../../course/sources/map/custom-assets'
import { ConversionRefusal } from './conversion-refusal'
import type {
  ConvertedMaterial,
  ConvertOptions,
  ConvertProgress,
  ConvertResult,
  MaterialChoice,
  ModelFile,
} from './convert-types'
import type { ConverterPorts } from './converter-ports'
import { gatherModel } from './gather-model'
import { keepHulls, makeHulls } from './make-hulls'
import { makeLevels } from './make-levels'
import { identity, type Matrix, multiply, scaling, shifting } from './matrix'
import { boundsOf, countTriangles, type Level, transformPart, transformPoints } from './mesh-part'
import { encodeTextures, listTextures, shrinkTextures } from './model-textures'
import type { ModelFormat } from './picked-files'
import { readModel } from './read-model'
import { reuseLatestOrMake } from './reuse-or-make'
import type { SolidModel } from './solid-model'
import { writeAsset } from './write-asset'

const { maxBytes, maxSizeM, maxTextures } = customAssetLimits

export async function runConversion(
  files: ModelFile[],
  options: ConvertOptions,
  ports: ConverterPorts,
  progress: ConvertProgress,
): Promise<ConvertResult> {
  const { scale, bake, keepOrigin } = options
  progress('Reading the model', 0.02)
  // The key holds exactly the options that `readShape` uses. Surface and material choices are
  // applied further down, so changing only those leaves the key as it was. An option that
  // `readShape` comes to use must be added here, or a stale shape could be taken for a fitting
  // one.
  const shape = await reuseLatestOrMake(
    ports,
    files.map(({ bytes }) => bytes),
    JSON.stringify([files.map(({ name }) => name), scale, bake, keepOrigin]),
    () => readShape(files, options, ports),
  )
  const { model, sides, format, notes } = shape

  // The player's choice goes before the file's own, and wood fills in when neither names a
  // surface.
  const surfaceType = options.surfaceType ?? model.surfaceType ?? 'wood'
  // One look for each material, in the same order, because the hulls look them up by index.
  // `Object.hasOwn` matters since names come from the file: a material called "constructor" would
  // otherwise find what every object inherits.
  const looks = model.materials.map(({ name, choice }) =>
    lookOf(
      name,
      Object.hasOwn(options.materials ?? {}, name) ? options.materials![name]! : choice,
      surfaceType,
    ),
  )

  // Pictures are packed in workers of their own, while the shape is worked on here.
  const pictures = listTextures(model.materials)
  let packedCount = 0
  let isWaiting = false
  // Silent until the shape is done, or the bar would jump back from here to 0.1 or 0.2. With 2 of
  // 4 pictures packed it shows 0.3 + 0.55 * 0.5 = 0.575. Without pictures `done` is NaN, but then
  // `isWaiting` stays false.
  const reportPacked = () => {
    const done = packedCount / pictures.length
    if (isWaiting) {
      progress(`Compressing textures (${packedCount} of ${pictures.length})`, 0.3 + 0.55 * done)
    }
  }
  // Not awaited here, so that packing and shape work overlap; the result is collected once the
  // hulls are made.
  const packing = encodeTextures(pictures, ports, count => {
    packedCount = count
    reportPacked()
  })
  // The shape may fail first; then nobody waits for the pictures any more.
  packing.catch(() => {})

  progress('Making levels of detail', 0.1)
  const simplifier = await ports.simplifier()
  // Kept on the shape, so a run that is handed the same object again skips the simplifying.
  shape.levels ??= makeLevels(model.levels, simplifier)
  const { levels, notes: levelNotes } = shape.levels
  progress('Making the shape that the ball meets', 0.2)
  // A maker's own solids are better than any that are worked out.
  const { hulls, notes: hullNotes } =
    model.hulls.length > 0
      ? keepHulls(model.hulls, surfaceType)
      : {
          hulls: await makeHulls(levels, index => looks[index]!.surfaceType, ports),
          notes: [],
        }
  // From here on only the pictures hold things up. The report right after shows the count reached
  // so far, as the last picture may already be packed and no further call would come.
  isWaiting = pictures.length > 0
  reportPacked()
  const packed = await packing

  progress('Writing the asset', 0.9)
  const [x, y, z] = sides as [number, number, number]
  // Shared by the asset and its preview, which differ only in their textures and in the Draco
  // encoder. `ownSurface` is left out of the extras but stays in the returned materials.
  const written = {
    levels,
    materials: model.materials,
    looks,
    extras: {
      ...(model.name && { name: model.name }),
      surfaceType,
      size: { x, y, z },
      materials: looks.map(({ ownSurface: _, ...look }) => look),
      hulls,
    },
  }
  const glb = await writeAsset(
    {
      ...written,
      textures: packed.encoded.map(({ made, ...texture }) => ({
        ...texture,
        bytes: made.data,
        mimeType: 'image/ktx2',
      })),
    },
    await ports.dracoEncoder(),
  )
  // The size is known only once everything is written, so this refusal cannot join those of
  // `refuseUnfit`.
  if (glb.byteLength > maxBytes) {
    throw new ConversionRefusal([
      `The asset takes ${megabytes(glb.byteLength)} MB, and at most ${megabytes(maxBytes)} MB fit. Use fewer triangles or smaller pictures.`,
    ])
  }
  progress('Drawing the preview', 0.96)
  // Starts again from the listed pictures, not from the packed KTX2 ones.
  const small = await shrinkTextures(pictures, ports)
  const previewGlb = await writeAsset({
    ...written,
    textures: small.map(({ made, ...texture }) => ({ ...texture, ...made })),
  })
  progress('Finished', 1)
  return {
    glb,
    previewGlb,
    ...(model.name && { assetName: model.name }),
    ...(model.sourceId && { sourceId: model.sourceId }),
    sourceFormat: format,
    surfaceType,
    materials: looks,
    summary: {
      lodTriangles: levels.map(countTriangles),
      size: { x, y, z },
      textureCount: pictures.length,
      textureBytes: packed.bytes,
      bytes: glb.byteLength,
    },
    notes: [...notes, ...model.notes, ...levelNotes, ...hullNotes, ...packed.notes],
  }
}

type Shape = {
  model: SolidModel
  sides: number[]
  format: ModelFormat
  notes: string[]
  /** Made when they are first needed. */
  levels?: ReturnType<typeof makeLevels>
}

/**
 * The model is placed before it is measured, so sides and limits refer to the scaled size. A
 * refusal thrown here ends the run before any picture is packed.
 */
async function readShape(
  files: ModelFile[],
  options: ConvertOptions,
  ports: ConverterPorts,
): Promise<Shape> {
  const { document, frame, format, notes } = await readModel(files, ports)
  const model = placeModel(await gatherModel(document, frame), options)
  const sides = sidesOf(model.levels[0])
  refuseUnfit(model, sides, format, options)
  return { model, sides, format, notes }
}

const megabytes = (bytes: number) => (bytes / 1024 ** 2).toFixed(0)

/**
 * Width, height and depth, in that order. No side falls below 0, even where the highest value lies
 * under the lowest.
 */
const sidesOf = (level: Level | undefined): number[] => {
  const { min, max } = boundsOf(level ?? [])
  return max.map((high, axis) => Math.max(0, high - min[axis]!))
}

/** In metres, and standing on the origin unless it must keep its place. */
function placeModel(model: SolidModel, options: ConvertOptions): SolidModel {
  const { scale = 1, bake = identity, keepOrigin } = options
  const scaled = multiply(bake, scaling(scale))
  const moved = moveModel(model, scaled)
  if (keepOrigin || !moved.levels[0]) return moved
  const { min, max } = boundsOf(moved.levels[0])
  // How far to shift so that the middle lands on 0: a model from x = 2 to x = 6 moves by -4 and
  // then spans -2 to 2. Height uses the lowest point instead, which puts the feet at 0.
  const middle = (axis: number) => -(min[axis]! + max[axis]!) / 2
  return moveModel(moved, shifting(middle(0), -min[1]!, middle(2)))
}

/**
 * Levels and hulls take the same matrix, or the ball would meet a shape beside the visible one.
 */
const moveModel = (model: SolidModel, matrix: Matrix): SolidModel => ({
  ...model,
  levels: model.levels.map(level => level.map(part => transformPart(part, matrix))),
  hulls: model.hulls.map(one => ({
    ...one,
    positions: transformPoints(one.positions, matrix),
  })),
})

/** All reasons at once, so that one correction is enough. */
function refuseUnfit(
  { levels, materials, refusals }: SolidModel,
  sides: number[],
  format: ModelFormat,
  { scale = 1 }: ConvertOptions,
): void {
  // A line has a length only.
  const [, second = 0] = sides.toSorted((a, b) => b - a)
  // A flat sheet of 3 by 2 by 0 m passes, since its second side is 2; a line of 3 by 0 by 0 m does
  // not.
  if (!levels[0]?.length || second === 0) {
    throw new ConversionRefusal([...refusals, 'There is nothing solid in it: it has no surfaces.'])
  }
  // A copy, so that the model's own list doesn't grow.
  const reasons = [...refusals]
  const longest = Math.max(...sides)
  if (longest > maxSizeM) {
    const metres = Math.round(longest).toLocaleString('en-US')
    const way = sides[1] === longest ? 'high' : 'long'
    const isGltf = format === 'glb' || format === 'gltf'
    // glTF is defined in metres, so the export is to blame. For other formats a scale above 0.01
    // suggests that centimetres were read as metres; at 0.01 or less that is already allowed for.
    const advice = isGltf
      ? 'Export it in metres.'
      : scale > 0.01
        ? 'Is the file in centimetres?'
        : 'Make it smaller in your modelling program.'
    reasons.push(`It is ${metres} m ${way}, and an asset is at most ${maxSizeM} m. ${advice}`)
  }
  const count = listTextures(materials).length
  if (count > maxTextures) {
    reasons.push(`It has ${count} textures, and an asset has at most ${maxTextures}.`)
  }
  if (reasons.length > 0) throw new ConversionRefusal(reasons)
}

function lookOf(
  name: string,
  { blendMode, twoSided, shadingModel, surfaceType }: MaterialChoice,
  assetSurface: CollisionSurface,
): ConvertedMaterial {
  const isTranslucent = blendMode === 'translucent'
  // Translucent foliage counts as plain translucent: it becomes `defaultLit` and keeps its
  // surface. Other foliage gets 'none', while `ownSurface` still tells whether a surface was
  // chosen.
  const isFoliage = shadingModel === 'twoSidedFoliage' && !isTranslucent
  return {
    name,
    blendMode,
    twoSided,
    shadingModel: isTranslucent ? 'defaultLit' : shadingModel,
    ownSurface: surfaceType !== null && surfaceType !== undefined,
    // The ball passes through leaves, whatever was chosen.
    surfaceType: isFoliage ? 'none' : (surfaceType ?? assetSurface),
  }
}
