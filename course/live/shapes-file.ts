/**
 * The shapes of a course as the running game reads them: the elements of the course's drawing, with
 * every text once in a table and every path in whole centimetres.
 */
import { memoizePerRecord } from '../basics/memoize-per-record'
import { joinBytes, metresToCm } from './byte-writer'

const version = 1
/**
 * These numbers are written into the file as the first byte of each shape.
 */
const tagCodes = { path: 0, circle: 1 } as const
/** In the order of their codes, each with the numbers it takes. */
const shapesFileOps = new Map([
  ['M', 2],
  ['L', 2],
  ['Q', 4],
  ['C', 6],
  ['Z', 0],
])
/**
 * The code of an op is its place in the map above: M is 0 and Z is 4. An op put in between would
 * shift the codes after it.
 */
const opCodes = new Map([...shapesFileOps.keys()].map((op, code) => [op, code]))

/**
 * One flat list of numbers for all ops. How many belong to each op follows from `shapesFileOps`.
 */
export type PathGeometry = { ops: string[]; coordsCm: number[] }
export type LayoutShape = {
  tag: keyof typeof tagCodes
  attributes: [name: string, value: string][]
  path?: PathGeometry
}
export type ShapesLayer = { name: string; id: string; shapes: LayoutShape[] }
export type ShapesDocument = { canvasSize: number; layers: ShapesLayer[] }

/**
 * Takes one self-closing element with space around it. Two elements in a row also match, as one
 * long body, and are refused later for the markup left between them.
 */
const elementForm = /^\s*<(path|circle)\s([\s\S]*?)\s*\/>\s*$/
const attributeForm = /([A-Za-z_:][\w:.-]*)="([^"]*)"/g
const entityTexts = new Map([
  ['&amp;', '&'],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&quot;', '"'],
  ['&apos;', "'"],
])

/**
 * All entities are replaced in a single pass, so `&amp;lt;` becomes `&lt;` and is not decoded a
 * second time. Numeric entities stay as they are.
 */
const decodeXmlEntities = (text: string) =>
  text.includes('&')
    ? text.replace(/&(?:amp|lt|gt|quot|apos);/g, entity => entityTexts.get(entity)!)
    : text

const refuse = (what: string, text: string, length: number): never => {
  throw new Error(`${what} ${text.slice(0, length)}`)
}

export function parseLayoutElement(markup: string): LayoutShape {
  const [, tag, text = ''] =
    elementForm.exec(markup) ?? refuse("a layout element the shapes file can't hold:", markup, 120)
  const attributes: LayoutShape['attributes'] = []
  let pathData = ''
  // The replacement serves as a loop: each attribute is taken out of the text, and whatever is
  // left at the end was not understood.
  const rest = text.replace(attributeForm, (_, name: string, value: string) => {
    if (name === 'transform') {
      refuse("a layout element with a transform the shapes file can't hold:", markup, 120)
    }
    // The `d` of a path is kept as geometry only and does not appear among the attributes.
    if (tag === 'path' && name === 'd') pathData = decodeXmlEntities(value)
    else attributes.push([name, decodeXmlEntities(value)])
    return ''
  })
  if (rest.trim()) {
    refuse("a layout element with markup the shapes file can't hold:", rest.trim(), 80)
  }
  return tag === 'path'
    ? { tag, attributes, path: parsePathData(pathData) }
    : { tag: 'circle', attributes }
}

export function parsePathData(data: string): PathGeometry {
  const geometry: PathGeometry = { ops: [], coordsCm: [] }
  // Splitting an empty text would give one empty token, which would then be refused as an op.
  const tokens = data.trim() ? data.trim().split(/[\s,]+/) : []
  // The header has no step of its own: reading the op moves `at` by one, and the inner loop moves
  // it past the numbers of that op.
  for (let at = 0; at < tokens.length; ) {
    const op = tokens[at++]!
    const count = shapesFileOps.get(op)
    if (count === undefined) throw new Error(`a path op the shapes file can't hold: ${op}`)
    geometry.ops.push(op)
    for (const end = at + count; at < end; at++) {
      // The data `M 1,` ends in an empty token, which `Number` alone would read as 0. As NaN it is
      // refused, like a number that is missing.
      const metres = Number(tokens[at] || Number.NaN)
      if (!Number.isFinite(metres)) refuse("a path number the shapes file can't read in", data, 80)
      geometry.coordsCm.push(metresToCm(metres))
    }
  }
  return geometry
}

/**
 * The number of attributes is written in 16 bits.
 */
const mostAttributes = 65_535

/**
 * Numbers the texts of all files written so far, so that a text is looked up and encoded once and
 * not at each edit.
 */
class KnownTexts {
  /**
   * The number of a text is its index in `encoded`, so both have to grow together and nothing may
   * be removed.
   */
  #numbers = new Map<string, number>()
  /** As the file has them: with their length before them. */
  readonly encoded: Uint8Array[] = []

  numberOf(text: string): number {
    const known = this.#numbers.get(text)
    if (known !== undefined) return known
    const bytes = new TextEncoder().encode(text)
    const encoded = new Uint8Array(4 + bytes.length)
    new DataView(encoded.buffer).setUint32(0, bytes.length, true)
    encoded.set(bytes, 4)
    this.#numbers.set(text, this.encoded.length)
    // `push` returns the new length, so one less is the index that was stored just before.
    return this.encoded.push(encoded) - 1
  }
}

let knownTexts = new KnownTexts()
/**
 * Checked between files only, so a single file may go beyond it.
 */
const mostKnownTexts = 200_000

/** What of a shape is the same wherever it is written. */
const packedShape = memoizePerRecord(({ attributes, path }: LayoutShape, known: KnownTexts) => {
  if (attributes.length > mostAttributes) {
    throw new Error('a shape with more attributes than the shapes file holds')
  }
  // Names and values in turn, so there are twice as many texts as attributes. These are numbers in
  // `known`, not places in a file.
  const texts = attributes.flat().map(text => known.numberOf(text))
  return { texts, path: path ? packPath(path) : null }
})

function packPath({ ops, coordsCm }: PathGeometry): Uint8Array {
  // Two counts of 4 bytes, one byte for each op and 4 for each number. Three ops and four numbers
  // take 8 + 3 + 16 = 27.
  const bytes = new Uint8Array(8 + ops.length + 4 * coordsCm.length)
  const view = new DataView(bytes.buffer)
  view.setUint32(0, ops.length, true)
  for (const [index, op] of ops.entries()) bytes[4 + index] = opCodes.get(op)!
  let at = 4 + ops.length
  view.setUint32(at, coordsCm.length, true)
  for (let index = 0; index < coordsCm.length; index++) {
    // `at` still points to the count, so it moves on before each write. Each number is stored as
    // its difference from the one two places back, on the same axis: 150, 200, 300, 400 become
    // 150, 200, 150, 200. This relies on every op taking an even count of numbers.
    view.setInt32((at += 4), coordsCm[index]! - (coordsCm[index - 2] ?? 0), true)
  }
  return bytes
}

type PackedLayer = {
  /** Each once, in order of use. */
  texts: number[]
  size: number
  /** As it was written last, with the places that its texts had in the table. */
  written: { places: number[]; bytes: Uint8Array } | null
}

const packedLayer = memoizePerRecord((layer: ShapesLayer, known: KnownTexts): PackedLayer => {
  const texts = new Set([known.numberOf(layer.name), known.numberOf(layer.id)])
  // The places of the name and the id and the number of shapes, 4 bytes each. Each shape then adds
  // a tag byte, two bytes for its attribute count, its texts and its path.
  let size = 12
  for (const shape of layer.shapes) {
    const { texts: own, path } = packedShape(shape, known)
    for (const text of own) texts.add(text)
    size += 3 + 4 * own.length + (path?.length ?? 0)
  }
  return { texts: [...texts], size, written: null }
})

/** `placeOf` gives the place of a text in the table. */
function layerBytes(layer: ShapesLayer, placeOf: readonly number[]): Uint8Array {
  const packed = packedLayer(layer, knownTexts)
  const places = packed.texts.map(text => placeOf[text]!)
  const { written } = packed
  if (written && places.every((place, index) => place === written.places[index])) {
    return written.bytes
  }
  const bytes = new Uint8Array(packed.size)
  const view = new DataView(bytes.buffer)
  let at = 0
  const u32 = (value: number) => {
    view.setUint32(at, value, true)
    at += 4
  }
  u32(placeOf[knownTexts.numberOf(layer.name)]!)
  u32(placeOf[knownTexts.numberOf(layer.id)]!)
  u32(layer.shapes.length)
  for (const shape of layer.shapes) {
    const { texts, path } = packedShape(shape, knownTexts)
    bytes[at] = tagCodes[shape.tag]
    view.setUint16(at + 1, texts.length / 2, true)
    at += 3
    for (const text of texts) u32(placeOf[text]!)
    if (path) {
      bytes.set(path, at)
      at += path.length
    }
  }
  // The size was added up in `packedLayer` and the bytes are written here, so a change of the
  // format has to be made in both.
  if (at !== packed.size) {
    throw new Error(`course shapes file sized ${packed.size}, written ${at}`)
  }
  packed.written = { places, bytes }
  return bytes
}

/** Layers that are the same records as before are written as before, so that an edit costs little. */
export function writeShapesFile({ canvasSize, layers }: ShapesDocument): Uint8Array<ArrayBuffer> {
  // Done before any text of this file is numbered, as numbers from two tables must not mix. The
  // packed records take the table as an argument, so a new table has them made anew.
  if (knownTexts.encoded.length > mostKnownTexts) knownTexts = new KnownTexts()
  const { encoded } = knownTexts
  const table: number[] = []
  // The reverse of `table`: by the number of a text in `knownTexts`, its place in this file.
  const placeOf: number[] = []
  for (const layer of layers) {
    // The push happens only for a text that has no place yet, so each is listed once. Place 0
    // counts as taken, since `??=` looks for null and undefined only.
    for (const text of packedLayer(layer, knownTexts).texts) placeOf[text] ??= table.push(text) - 1
  }
  const canvas = new DataView(new ArrayBuffer(12))
  canvas.setFloat64(0, canvasSize, true)
  canvas.setUint32(8, layers.length, true)
  const start = new DataView(new ArrayBuffer(8))
  start.setUint32(0, version, true)
  start.setUint32(4, table.length, true)
  // The order is part of the format: the table stands before the layers, which refer to it by
  // place.
  return joinBytes([
    new TextEncoder().encode('TGSH'),
    new Uint8Array(start.buffer),
    ...table.map(text => encoded[text]!),
    new Uint8Array(canvas.buffer),
    ...layers.map(layer => layerBytes(layer, placeOf)),
  ])
}
