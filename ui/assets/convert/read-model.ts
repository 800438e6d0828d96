/** Reads the picked files as one glTF document, whatever format the model is in. */
import { type Document, GLB_BUFFER, type GLTF, Logger, WebIO } from '@gltf-transform/core'
import { ALL_EXTENSIONS } from '@gltf-transform/extensions'
import { readGlb } from '../../../server/asset-extras'
import { ConversionRefusal } from './conversion-refusal'
import type { ModelFile } from './convert-types'
import type { ConverterPorts } from './converter-ports'
import { importedFrame } from './imported-frame'
import { identity, type Matrix } from './matrix'
import {
  baseNameOf,
  findCompanion,
  findModelFile,
  type ModelFormat,
  modelFormatOf,
} from './picked-files'

export type ReadModel = {
  document: Document
  format: ModelFormat
  /** From the document's own frame to one that is upright and in the file's unit. */
  frame: Matrix
  notes: string[]
}

type Resources = Record<string, Uint8Array<ArrayBuffer>>
type Opened = { json: GLTF.IGLTF; resources: Resources; companions: ModelFile[] }

export async function readModel(files: ModelFile[], ports: ConverterPorts): Promise<ReadModel> {
  const file = findModelFile(files)
  if (!file) throw new ConversionRefusal(['Pick a .glb, .gltf, .fbx, .obj or .dae file.'])
  const format = modelFormatOf(file.name)!
  const isGltf = format === 'glb' || format === 'gltf'
  const opened = isGltf ? openGltf(file, files) : await importModel(file, files, ports)

  const notes = [
    ...otherModels(file, files),
    ...missingMaterials(file, files, opened),
    ...resolveFiles(opened),
  ]
  const io = new WebIO()
    .registerExtensions(ALL_EXTENSIONS)
    .setLogger(new Logger(Logger.Verbosity.ERROR))
  const used = opened.json.extensionsUsed ?? []
  if (used.includes('KHR_draco_mesh_compression')) {
    io.registerDependencies({ 'draco3d.decoder': await ports.dracoDecoder() })
  }
  if (used.some(name => /_meshopt_compression$/.test(name))) {
    io.registerDependencies({ 'meshopt.decoder': await ports.meshoptDecoder() })
  }
  try {
    const { json, resources } = opened
    const document = await io.readJSON({ json, resources })
    return { document, format, notes, frame: isGltf ? identity : importedFrame(format, file.bytes) }
  } catch {
    throw unreadable(file)
  }
}

const unreadable = ({ name }: ModelFile) =>
  new ConversionRefusal([`${name} can't be read as a 3D model.`])

const known = new Set<string>(ALL_EXTENSIONS.map(({ EXTENSION_NAME }) => EXTENSION_NAME))

function openGltf(file: ModelFile, companions: ModelFile[]): Opened {
  const glb = readGlb(file.bytes)
  const binary = glb?.binary as Uint8Array<ArrayBuffer> | undefined
  const json = (glb?.json ?? parseText(file)) as GLTF.IGLTF
  const version = json?.asset?.version
  if (typeof version !== 'string') throw unreadable(file)
  if (!version.startsWith('2')) {
    throw new ConversionRefusal([`${file.name} is in glTF ${version}. Export it as glTF 2.`])
  }
  const unknown = json.extensionsRequired?.filter(name => !known.has(name)) ?? []
  if (unknown.length > 0) {
    throw new ConversionRefusal([
      `${file.name} needs ${unknown.join(' and ')}, which can't be converted. Export it without.`,
    ])
  }
  return { json, resources: binary ? { [GLB_BUFFER]: binary } : {}, companions }
}

function parseText(file: ModelFile): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(file.bytes))
  } catch {
    throw unreadable(file)
  }
}

/** The importer turns a model into glTF files of its own, beside those that were picked. */
async function importModel(
  file: ModelFile,
  files: ModelFile[],
  ports: ConverterPorts,
): Promise<Opened> {
  const importer = await ports.assimp()
  const list = new importer.FileList()
  const isCollada = modelFormatOf(file.name) === 'dae'
  list.AddFile(baseNameOf(file.name), isCollada ? withoutAnimations(file.bytes) : file.bytes)
  for (const { name, bytes } of files.filter(other => other !== file)) {
    list.AddFile(baseNameOf(name), bytes)
  }
  const result = importer.ConvertFileList(list, 'gltf2')
  if (!result.IsSuccess() || result.FileCount() === 0) {
    throw unreadable(file)
  }
  const made = Array.from({ length: result.FileCount() }, (_, index) => {
    const one = result.GetFile(index)
    // The importer's memory is used again by the next import.
    return { name: one.GetPath(), bytes: one.GetContent().slice() }
  })
  const json: GLTF.IGLTF = JSON.parse(new TextDecoder().decode(made[0]!.bytes))
  fillClearMaterials(json)
  return { json, resources: {}, companions: [...made.slice(1), ...files] }
}

/** Programs disagree on whether 0 or 1 is clear, and nobody models what can't be seen. */
function fillClearMaterials({ materials = [] }: GLTF.IGLTF): void {
  for (const material of materials) {
    const colour = material.pbrMetallicRoughness?.baseColorFactor
    if (colour?.[3] !== 0) continue
    colour[3] = 1
    material.alphaMode = 'OPAQUE'
  }
}

/** Whoever picks several models at once would look for the others in the library, too. */
const otherModels = (file: ModelFile, files: ModelFile[]): string[] =>
  files.some(other => other !== file && modelFormatOf(other.name))
    ? [`Only ${file.name} was converted: each model is an asset of its own.`]
    : []

/** Without them an OBJ model is grey, and names no picture that could be missed. */
function missingMaterials(file: ModelFile, files: ModelFile[], { json }: Opened): string[] {
  const isAlone = !files.some(({ name }) => /\.mtl$/i.test(name))
  if (modelFormatOf(file.name) !== 'obj' || !isAlone) return []
  // The importer adds one of its own to those that the model names.
  return json.materials?.some(({ name }) => name !== 'DefaultMaterial')
    ? ['No .mtl file was picked with it, so the model is drawn without its colours.']
    : []
}

/** An asset stands still, and the importer refuses a whole file for an animation that is broken. */
function withoutAnimations(collada: Uint8Array): Uint8Array {
  // One character for each byte, so places in the text are places in the file.
  const text = new TextDecoder('latin1').decode(collada)
  const still = collada.slice()
  for (const { index, 0: found } of text.matchAll(
    /<(library_animations|library_animation_clips)\b.*?<\/\1\s*>/gs,
  )) {
    still.fill(0x20, index, index + found.length)
  }
  return still
}

/** Gives the document the files that it names. Nothing is fetched from elsewhere. */
function resolveFiles({ json, resources, companions }: Opened): string[] {
  const missing = { buffers: new Set<string>(), pictures: new Set<string>() }
  const resolve = (uri: string | undefined, kind: keyof typeof missing) => {
    if (!uri || uri.startsWith('data:') || resources[uri]) return
    const found = findCompanion(companions, uri)
    if (!found) missing[kind].add(baseNameOf(uri))
    // An empty picture is left out later.
    resources[uri] = (found?.bytes ?? new Uint8Array()) as Uint8Array<ArrayBuffer>
  }
  for (const { uri } of json.buffers ?? []) resolve(uri, 'buffers')
  for (const { uri } of json.images ?? []) resolve(uri, 'pictures')
  if (missing.buffers.size > 0) {
    throw new ConversionRefusal(
      [...missing.buffers].map(name => `The model needs ${name}. Pick it together with the model.`),
    )
  }
  const pictures = [...missing.pictures]
  if (pictures.length === 0) return []
  return [
    pictures.length === 1
      ? `${pictures[0]} wasn't picked, so the model is drawn without it.`
      : `These pictures weren't picked, so the model is drawn without them: ${pictures.join(', ')}.`,
  ]
}
