import { expect, test } from 'vitest'
import { canvasProjectorOf, canvasUnprojectorOf } from '../sources/trace/canvas-datum'
import {
  type CanvasBlock,
  canvasBlocksToGridBlocks,
  checkGameGroundBlock,
  type GridBlock,
  gridBlocksToCanvasBlocks,
  groundCellOf,
  groundConverter,
  groundSampleAt,
  sameGroundBlock,
} from './ground-grid'

const projection = { center: [8.9, 49.1] as [number, number], canvasSizeMeters: 200 }
const toCanvas = canvasProjectorOf(projection, false)
const toLonLat = canvasUnprojectorOf(projection)

/** A gentle hill on the canvas, which both grids can hold. */
const hillCm = (x: number, y: number) => Math.max(0, 300 - ((x - 100) ** 2 + (y - 100) ** 2) * 2)

const blockOf = (bx: number, by: number): CanvasBlock => ({
  bx,
  by,
  deltasCm: Array.from({ length: 256 }, (_, index) =>
    hillCm(bx * 4 + ((index % 16) + 0.5) / 4, by * 4 + (Math.floor(index / 16) + 0.5) / 4),
  ),
})
const around = [20, 21, 22, 23, 24, 25, 26, 27, 28]
const hill = around.flatMap(by => around.map(bx => blockOf(bx, by)))

test('ground goes to the world grid and comes back where it was', () => {
  const cells = canvasBlocksToGridBlocks(hill, hill, 'survey', toLonLat, toCanvas)
  for (const cell of cells) {
    const [i, j] = [5, 11]
    const [x, y] = toCanvas(...groundSampleAt(cell, i, j))
    expect(Math.abs((cell.deltasCm[j * 16 + i] ?? 0) - hillCm(x, y))).toBeLessThan(4)
  }
  const back = gridBlocksToCanvasBlocks(cells, toLonLat, toCanvas)
  expect(back.some(({ bx, by }) => bx === 25 && by === 25)).toBe(true)
  for (const { bx, by, deltasCm } of back) {
    const [x, y] = [bx * 4 + 2.125, by * 4 + 2.125]
    expect(Math.abs(deltasCm[8 * 16 + 8]! - hillCm(x, y))).toBeLessThan(6)
  }
})

test('flat blocks put the surveyed ground back', () => {
  const flat = { ...blockOf(25, 25), deltasCm: Array(256).fill(0.04) }
  const cells = canvasBlocksToGridBlocks([flat], [flat], 'survey', toLonLat, toCanvas)
  expect(cells.length).toBeGreaterThan(0)
  expect(cells.every(({ deltasCm }) => deltasCm.length === 0)).toBe(true)
  expect(gridBlocksToCanvasBlocks(cells, toLonLat, toCanvas)).toEqual([])
})

test('ground that is converted again and again is that of a fresh conversion', () => {
  const convert = groundConverter(toLonLat, toCanvas)
  let cells = canvasBlocksToGridBlocks(hill, hill, 'survey', toLonLat, toCanvas)
  const raised = (cell: GridBlock) => ({ ...cell, deltasCm: cell.deltasCm.map(cm => cm + 5) })
  const edits = [
    () => cells,
    () => cells.map((cell, index) => (index === 40 ? raised(cell) : cell)),
    () => cells.filter((_, index) => index % 7 > 0),
    () => [...cells, { ...cells[3]!, row: cells[0]!.row + 3 }],
    () => [],
  ]
  for (const edit of edits) {
    cells = edit()
    const converted = convert(cells)
    expect(converted).toEqual(gridBlocksToCanvasBlocks(cells, toLonLat, toCanvas))
    expect(convert([...cells])).toBe(converted)
  }
})

test('a cell is about four metres wide at any latitude', () => {
  for (const lat of [-33.9, 0.00001, 49.1, 68]) {
    const { row, col } = groundCellOf(12.34, lat)
    const [west] = groundSampleAt({ row, col }, 0, 0)
    const [east] = groundSampleAt({ row, col: col + 1 }, 0, 0)
    expect((east - west) * 111_320 * Math.cos((lat * Math.PI) / 180)).toBeCloseTo(4, 3)
  }
  expect(sameGroundBlock([], Array(256).fill(0.1))).toBe(true)
  expect(sameGroundBlock([], [0.2])).toBe(false)
})

test.each([
  [{ bx: 1.5 }, 'A ground block names its place on the course'],
  [{ bx: 1, by: 2 }, 'A ground block holds its heights'],
  [{ bx: 1, by: 2, deltasCm: [] }, 'A ground block names the survey it was made on'],
  [{ bx: 1, by: 2, deltasCm: [1], terrainId: 't' }, 'A ground block holds 256 heights'],
  [
    { bx: 1, by: 2, deltasCm: Array(256).fill(3276.8), terrainId: 't' },
    'A ground block moves the ground 32 m at most',
  ],
  [{ bx: 1, by: 2, deltasCm: Array(256).fill(-3276.7), terrainId: 't' }, null],
])('the game reports %j', (block, reason) => {
  expect(checkGameGroundBlock(block)).toBe(reason)
})
