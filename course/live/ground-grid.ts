/**
 * Ground that players reshaped, as height changes in centimetres, 16 by 16 to a block of some 4 m.
 * Drafts and the server keep it on a world-wide grid of longitude and latitude; the game has blocks
 * of the course's canvas. Either is worked out from the other.
 */
import { isPlainObject } from '../catalogs/json-value'
import { metresPerDegree, metresPerLonDegree } from '../geometry/degree-length'
import type { Point, Projector } from '../geometry/point'

export const groundBlockM = 4
export const groundSamples = 16
export const groundSampleSpacingM = groundBlockM / groundSamples
const valuesPerBlock = groundSamples ** 2

export type GroundCell = { row: number; col: number }
/** Values run from west to east, then from south to north; none for ground as surveyed. */
export type GridBlock = GroundCell & { terrainId: string; deltasCm: readonly number[] }
/** Covers the canvas from its place times 4 m on; values run along x, then y. */
export type CanvasBlock = { bx: number; by: number; deltasCm: readonly number[] }

type ToLonLat = (x: number, y: number) => Point

export const groundRowStepDeg = groundBlockM / metresPerDegree
export const groundColStepDeg = (row: number) =>
  groundBlockM / metresPerLonDegree((row + 0.5) * groundRowStepDeg)

export function groundCellOf(lon: number, lat: number): GroundCell {
  const row = Math.floor(lat / groundRowStepDeg)
  return { row, col: Math.floor(lon / groundColStepDeg(row)) }
}

export function groundCellBox({ row, col }: GroundCell) {
  const width = groundColStepDeg(row)
  return { west: col * width, south: row * groundRowStepDeg, width, height: groundRowStepDeg }
}

export function groundSampleAt(cell: GroundCell, i: number, j: number): Point {
  const { west, south, width, height } = groundCellBox(cell)
  return [west + ((i + 0.5) / groundSamples) * width, south + ((j + 0.5) / groundSamples) * height]
}

export const groundBlockKey = ({ row, col }: GroundCell) => `${row}/${col}`
export const canvasBlockKey = ({ bx, by }: Pick<CanvasBlock, 'bx' | 'by'>) => `${bx},${by}`

const flatCm = 0.05
export const isFlatBlock = (deltasCm: readonly number[]) =>
  deltasCm.every(delta => Math.abs(delta) < flatCm)

export const roundToTenth = (value: number) => Math.round(value * 10) / 10

const sameCm = 0.1001

export function sameGroundBlock(a: readonly number[], b: readonly number[]): boolean {
  for (let index = 0; index < valuesPerBlock; index++) {
    if (Math.abs((a[index] ?? 0) - (b[index] ?? 0)) > sameCm) return false
  }
  return true
}

const mostCm = 3276.7

/** Why a block can't be filed; null when it can. */
export function checkGroundBlock(block: {
  row?: unknown
  col?: unknown
  terrainId?: unknown
  deltasCm?: unknown
}): string | null {
  const { row, col, terrainId, deltasCm } = block
  if (!Number.isInteger(row) || !Number.isInteger(col)) {
    return 'A ground block names its place on the grid'
  }
  if (typeof terrainId !== 'string' || !terrainId) {
    return 'A ground block names the survey it was made on'
  }
  const values: unknown[] = Array.isArray(deltasCm) ? deltasCm : [null]
  if (values.length !== 0 && values.length !== valuesPerBlock) {
    return 'A ground block holds 256 heights'
  }
  const fits = (delta: unknown) => typeof delta === 'number' && Math.abs(delta) <= mostCm
  return values.every(fits) ? null : 'A ground block moves the ground 32 m at most'
}

/** The same for a block that the game reports. */
export function checkGameGroundBlock(edit: unknown): string | null {
  const { bx, by, terrainId, deltasCm } = isPlainObject(edit) ? edit : {}
  if (!Number.isInteger(bx) || !Number.isInteger(by)) {
    return 'A ground block names its place on the course'
  }
  if (!Array.isArray(deltasCm)) return 'A ground block holds its heights'
  return checkGroundBlock({ row: 0, col: 0, terrainId, deltasCm })
}

/** Heights of blocks in whole places, 0 where there is none; made for many readings. */
class BlockValues {
  #rows = new Map<number, Map<number, readonly number[]>>()

  set(column: number, row: number, values: readonly number[]) {
    let blocks = this.#rows.get(row)
    if (!blocks) this.#rows.set(row, (blocks = new Map()))
    blocks.set(column, values)
  }

  /** By sample, counted over all blocks. */
  at(x: number, y: number): number {
    const row = Math.floor(y / groundSamples)
    const column = Math.floor(x / groundSamples)
    const values = this.#rows.get(row)?.get(column)
    return values?.[(y - row * groundSamples) * groundSamples + x - column * groundSamples] ?? 0
  }
}

/** Between the four samples around a place. */
function interpolate(x: number, y: number, at: (x: number, y: number) => number): number {
  const left = Math.floor(x)
  const top = Math.floor(y)
  const along = x - left
  const down = y - top
  const upper = at(left, top) * (1 - along) + at(left + 1, top) * along
  const lower = at(left, top + 1) * (1 - along) + at(left + 1, top + 1) * along
  return upper * (1 - down) + lower * down
}

const latticeSteps = 8

/** Nine by nine points over a box that is larger than the block by one sample on every side. */
function* latticeOver(x: number, y: number, width: number, height: number): Generator<Point> {
  const margin = 1 / groundSamples
  const share = (step: number) => (step / latticeSteps) * (1 + 2 * margin) - margin
  for (let j = 0; j <= latticeSteps; j++) {
    for (let i = 0; i <= latticeSteps; i++) yield [x + share(i) * width, y + share(j) * height]
  }
}

function resampled(valueAt: (i: number, j: number) => number): number[] {
  const values: number[] = []
  for (let j = 0; j < groundSamples; j++) {
    for (let i = 0; i < groundSamples; i++) values.push(roundToTenth(valueAt(i, j)))
  }
  return isFlatBlock(values) ? [] : values
}

/** The cells that the changed blocks reach into, from all the blocks in force. */
export function canvasBlocksToGridBlocks(
  changed: Iterable<CanvasBlock>,
  inForce: Iterable<CanvasBlock>,
  terrainId: string,
  toLonLat: ToLonLat,
  toCanvas: Projector,
): GridBlock[] {
  const field = new BlockValues()
  for (const { bx, by, deltasCm } of inForce) field.set(bx, by, deltasCm)
  const valueAt = (x: number, y: number) => field.at(x, y)

  const cells = new Map<string, GroundCell>()
  for (const { bx, by } of changed) {
    const box = [bx * groundBlockM, by * groundBlockM, groundBlockM, groundBlockM] as const
    for (const [x, y] of latticeOver(...box)) {
      const cell = groundCellOf(...toLonLat(x, y))
      cells.set(groundBlockKey(cell), cell)
    }
  }
  return [...cells.values()].map(cell => {
    const deltasCm = resampled((i, j) => {
      const [x, y] = toCanvas(...groundSampleAt(cell, i, j))
      return interpolate(x / groundSampleSpacingM - 0.5, y / groundSampleSpacingM - 0.5, valueAt)
    })
    return { ...cell, terrainId, deltasCm }
  })
}

export const gridBlocksToCanvasBlocks = (
  blocks: readonly GridBlock[],
  toLonLat: ToLonLat,
  toCanvas: Projector,
) => groundConverter(toLonLat, toCanvas)(blocks)

type Place = Pick<CanvasBlock, 'bx' | 'by'> & { key: string }

/**
 * Converts the ground of one canvas time and again. Only what lies around changed blocks is worked
 * out anew, and the same list is given while nothing changed.
 */
export function groundConverter(toLonLat: ToLonLat, toCanvas: Projector) {
  const places = new Map<string, Place[]>()
  let cells = new Map<string, GridBlock>()
  let converted = new Map<string, CanvasBlock | null>()
  let list: CanvasBlock[] = []
  let given: readonly GridBlock[] | undefined

  /** Where on the canvas a cell reaches. */
  function placesOf(cell: GridBlock): Place[] {
    const cellKey = groundBlockKey(cell)
    const known = places.get(cellKey)
    if (known) return known
    const { west, south, width, height } = groundCellBox(cell)
    const found = new Map<string, Place>()
    for (const [lon, lat] of latticeOver(west, south, width, height)) {
      const [x, y] = toCanvas(lon, lat)
      const place = { bx: Math.floor(x / groundBlockM), by: Math.floor(y / groundBlockM) }
      const key = canvasBlockKey(place)
      if (!found.has(key)) found.set(key, { ...place, key })
    }
    places.set(cellKey, [...found.values()])
    return places.get(cellKey)!
  }

  return (blocks: readonly GridBlock[]): CanvasBlock[] => {
    if (blocks === given) return list
    given = blocks
    const next = new Map<string, GridBlock>()
    for (const block of blocks)
      if (block.deltasCm.length > 0) next.set(groundBlockKey(block), block)
    const changed = [...cells.values(), ...next.values()].filter(block => {
      const key = groundBlockKey(block)
      return cells.get(key)?.deltasCm !== next.get(key)?.deltasCm
    })
    cells = next
    if (changed.length === 0) return list

    const outdated = new Set(changed.flatMap(cell => placesOf(cell).map(({ key }) => key)))
    const valueAt = gridReader(next.values())
    const fresh = new Map<string, CanvasBlock | null>()
    for (const cell of next.values()) {
      for (const { bx, by, key } of placesOf(cell)) {
        if (fresh.has(key)) continue
        const known = outdated.has(key) ? undefined : converted.get(key)
        fresh.set(key, known === undefined ? convert(bx, by, valueAt) : known)
      }
    }
    converted = fresh
    list = [...fresh.values()].filter(block => block !== null)
    return list
  }

  function convert(bx: number, by: number, valueAt: HeightAt): CanvasBlock | null {
    const deltasCm = resampled((i, j) =>
      valueAt(
        ...toLonLat(
          bx * groundBlockM + (i + 0.5) * groundSampleSpacingM,
          by * groundBlockM + (j + 0.5) * groundSampleSpacingM,
        ),
      ),
    )
    return deltasCm.length > 0 ? { bx, by, deltasCm } : null
  }
}

type HeightAt = (lon: number, lat: number) => number

function gridReader(cells: Iterable<GridBlock>): HeightAt {
  const field = new BlockValues()
  for (const { row, col, deltasCm } of cells) field.set(col, row, deltasCm)
  return (lon, lat) => {
    const row = Math.floor(lat / groundRowStepDeg)
    const width = groundColStepDeg(row)
    return interpolate(
      (lon / width) * groundSamples - 0.5,
      (lat / groundRowStepDeg) * groundSamples - 0.5,
      (x, y) => {
        const sampleRow = Math.floor(y / groundSamples)
        if (sampleRow === row) return field.at(x, y)
        // Columns are as wide as their row's latitude makes them.
        const ratio = width / groundColStepDeg(sampleRow)
        return field.at(Math.round((x + 0.5) * ratio - 0.5), y)
      },
    )
  }
}
