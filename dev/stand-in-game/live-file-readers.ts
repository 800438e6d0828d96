/**
 * Reads the files that the launcher writes for the running game, to their last byte. Written from
 * their description, not with the launcher's own code, so that a mistake there shows here.
 */

class Reader {
  #at = 0
  readonly #view: DataView

  constructor(
    private readonly name: string,
    private readonly bytes: Uint8Array,
  ) {
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  }

  get left() {
    return this.bytes.length - this.#at
  }
  #take(length: number) {
    if (length > this.left) throw new Error(`the ${this.name} file ends too soon`)
    this.#at += length
    return this.#at - length
  }
  u8 = () => this.#view.getUint8(this.#take(1))
  u16 = () => this.#view.getUint16(this.#take(2), true)
  u32 = () => this.#view.getUint32(this.#take(4), true)
  i32 = () => this.#view.getInt32(this.#take(4), true)
  f32 = () => this.#view.getFloat32(this.#take(4), true)
  f64 = () => this.#view.getFloat64(this.#take(8), true)
  /** Without going on. */
  peekU32 = () => (this.left >= 4 ? this.#view.getUint32(this.#at, true) : Number.NaN)
  text(length: number) {
    const start = this.#take(length)
    return new TextDecoder('utf-8', { fatal: true }).decode(
      this.bytes.subarray(start, start + length),
    )
  }
  list<Entry>(count: number, read: () => Entry): Entry[] {
    if (count > this.left) throw new Error(`the ${this.name} file names more than it holds`)
    return Array.from({ length: count }, read)
  }
  start(magic: string, version: number) {
    const found = this.text(4)
    if (found !== magic) throw new Error(`the ${this.name} file begins with ${found}`)
    const given = this.u32()
    if (given !== version) throw new Error(`the ${this.name} file has version ${given}`)
  }
  texts() {
    const texts = this.list(this.u32(), () => this.text(this.u32()))
    if (new Set(texts).size < texts.length) throw new Error(`the ${this.name} file repeats a text`)
    const textAt = (index = this.u32()) => {
      const text = texts[index]
      if (text === undefined) throw new Error(`the ${this.name} file has no text ${index}`)
      return text
    }
    return Object.assign(textAt, { count: texts.length })
  }
  end() {
    if (this.left > 0) throw new Error(`the ${this.name} file has ${this.left} bytes too many`)
  }
}

type Place = [x: number, y: number]

export type GameShape = {
  attributes: Record<string, string>
  /** Absent for a circle. */
  path?: { ops: string; points: Place[] }
}
export type GameShapes = {
  canvasSize: number
  layers: { name: string; id: string; shapes: GameShape[] }[]
}

/** By code, with the coordinates it takes. */
const pathOps = [
  ['M', 2],
  ['L', 2],
  ['Q', 4],
  ['C', 6],
  ['Z', 0],
] as const

export function readShapesFile(bytes: Uint8Array): GameShapes {
  const file = new Reader('shapes', bytes)
  file.start('TGSH', 1)
  const text = file.texts()
  const canvasSize = file.f64()
  const layers = file.list(file.u32(), () => ({
    name: text(),
    id: text(),
    shapes: file.list(file.u32(), (): GameShape => {
      const tag = file.u8()
      if (tag > 1) throw new Error(`the shapes file has a shape of kind ${tag}`)
      const attributes = Object.fromEntries(file.list(file.u16(), () => [text(), text()]))
      return tag === 0 ? { attributes, path: readPath(file) } : { attributes }
    }),
  }))
  file.end()
  return { canvasSize, layers }
}

function readPath(file: Reader) {
  const ops = file.list(file.u32(), () => pathOps[file.u8()] ?? (['?', Number.NaN] as const))
  const count = file.u32()
  const needed = ops.reduce((sum, [, taken]) => sum + taken, 0)
  if (count !== needed) throw new Error(`the shapes file has ${count} coordinates for ${needed}`)
  return { ops: ops.map(([op]) => op).join(''), points: readSteps(file, count / 2) }
}

/** Each place is told by its way from the one before. */
function readSteps(file: Reader, count: number): Place[] {
  let [x, y] = [0, 0]
  return file.list(count, (): Place => {
    x += file.i32()
    y += file.i32()
    return [x / 100, y / 100]
  })
}

export type GameScenery = ReturnType<typeof readSceneryFile>

export function readSceneryFile(bytes: Uint8Array) {
  const file = new Reader('scenery', bytes)
  file.start('TGSC', 2)
  const canvasSize = file.f64()
  const text = file.texts()
  if (text(0) !== '') throw new Error('the scenery file begins with no empty text')
  const place = (): Place => [file.i32() / 100, file.i32() / 100]
  const pieces = file.list(file.u32(), () => ({ kind: text(), at: place(), yawDeg: file.f32() }))
  const shapes = file.list(file.u32(), () => ({
    kind: text(),
    style: text(),
    widthM: file.f32(),
    plaza: file.u8() === 1,
    points: readSteps(file, file.u32()),
  }))
  const lotCount = file.u32()
  let lotsLeft = lotCount
  const lots = file.list(lotCount, () => {
    const lot = { edges: text(), points: readSteps(file, file.u32()), pad: [] as Place[] }
    // The file does not say how many places a pad has. What follows a pad is a small number, and
    // next to no place lies so near to the edge of the canvas: in centimetres, its x is larger.
    const largestNext = --lotsLeft > 0 ? text.count : 10_000
    while (file.peekU32() >= largestNext) lot.pad.push(place())
    return lot
  })
  const placements = file.list(file.u32(), () => ({
    mesh: text(),
    ref: text(),
    at: place(),
    front: [file.f32(), file.f32()],
    mirrored: file.u8() === 1,
  }))
  file.end()
  return { canvasSize, pieces, shapes, lots, placements }
}

/** Of the trees it only counts the tiles and their bytes. */
export function readTreesFile(bytes: Uint8Array) {
  const file = new Reader('trees', bytes)
  file.start('TGTR', 4)
  const shortText = () => file.text(file.u16())
  const tileCount = file.u32()
  const species = file.list(file.u32(), shortText)
  let treeBytes = 0
  file.list(tileCount, () => {
    file.i32()
    file.i32()
    file.list(6, file.f64)
    const length = file.u32()
    for (let left = length; left > 0; left--) file.u8()
    treeBytes += length
    file.list(file.u32(), () => [shortText(), shortText()])
  })
  /** By a tree's id the one that the studio knows it by. */
  const renames: Record<string, string> = {}
  if (file.left > 0) {
    if (file.text(4) !== 'TRID') throw new Error('the trees file has a part that is unknown')
    for (const [from, to] of file.list(file.u32(), () => [shortText(), shortText()] as const)) {
      renames[from] = to
    }
  }
  file.end()
  return { tiles: tileCount, species: species.length, treeBytes, renames }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function json(name: string, text: string): Record<string, unknown> {
  const value: unknown = JSON.parse(text)
  if (!isRecord(value)) throw new Error(`the ${name} file holds no record`)
  return value
}

function only(name: string, record: Record<string, unknown>, ...fields: string[]) {
  const found = Object.keys(record)
  if (found.join() !== fields.join()) {
    throw new Error(`the ${name} file has ${found.join()} where ${fields.join()} belongs`)
  }
}

export type GameHole = {
  holeNumber: number
  teeBoxes: GameElement[]
  aimPoint: GameElement | null
  pins: GameElement[]
  dropZones?: GameElement[]
}
export type GameElement = { id: string; x: number; y: number; label?: string; pinDay?: string }

export function readLayoutFile(text: string): { id: string; holes: GameHole[] } {
  const { course } = json('layout', text)
  if (!isRecord(course)) throw new Error('the layout file has no course')
  only('layout', course, 'id', 'holeLayouts')
  const holes = course.holeLayouts as GameHole[]
  for (const hole of holes) {
    const known = ['holeNumber', 'teeBoxes', 'aimPoint', 'pins']
    only('layout', hole, ...known, ...(hole.dropZones ? ['dropZones'] : []))
    const elements = [...hole.teeBoxes, ...hole.pins, ...(hole.aimPoint ? [hole.aimPoint] : [])]
    if (!elements.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))) {
      throw new Error(`hole ${hole.holeNumber} of the layout file stands nowhere`)
    }
  }
  return { id: String(course.id), holes }
}

export function readLookFile(text: string): Record<string, string> {
  const file = json('look', text)
  only('look', file, 'fields')
  const fields = file.fields as Record<string, string>
  const wrong = Object.entries(fields).find(([, value]) => typeof value !== 'string')
  if (wrong) throw new Error(`the look file has no text for ${wrong[0]}`)
  return fields
}

/** Heights in centimetres by the block's place. */
export function readGroundFile(text: string): Map<string, number[]> {
  const file = json('ground', text)
  only('ground', file, 'version', 'blockMeters', 'samples', 'blocks')
  const blocks = new Map<string, number[]>()
  for (const block of file.blocks as { bx: number; by: number; deltasCm: number[] }[]) {
    only('ground', block, 'bx', 'by', 'deltasCm')
    if (block.deltasCm.length !== 256) throw new Error('a block of the ground file is not whole')
    blocks.set(`${block.bx},${block.by}`, block.deltasCm)
  }
  return blocks
}

/** Of shapes, by the ids that the shapes file gives them. */
export function readSettingsFile(text: string): Record<string, Record<string, string>> {
  const file = json('shape settings', text)
  only('shape settings', file, 'version', 'shapes')
  return file.shapes as Record<string, Record<string, string>>
}

/** For records that the stand-in game does nothing with. */
export function readVersionedFile(name: string, version: number, text: string) {
  const file = json(name, text)
  if (file.version !== version) throw new Error(`the ${name} file has version ${file.version}`)
  return file
}
