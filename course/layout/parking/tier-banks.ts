/** Shares a car park out among the flat parts of its tiers and finds the banks between them. */
import { addTo } from '../../basics/add-to'
import type { TierCore } from './tier-cores'
import { cellBeside, sides, type TierGrid } from './tier-grid'

/** How far tiers grow past the car park's outline, so that its edge does not fray them. */
const outsideReach = 3
/** Flat ground seen next to a bank stops this much short of it. */
const flatMarginM = 4
const widestBankM = 8
const farthestFromBank = 8.5
const fewestVotingCells = 8

export interface TierOwners {
  /** Per cell the index of the core it went to, or -1. */
  owner: Int32Array
  /** Steps from that core. */
  steps: Int32Array
}

export function shareOutCells(grid: TierGrid, cores: readonly TierCore[]): TierOwners {
  const { w, h, inside } = grid
  const owner = new Int32Array(w * h).fill(-1)
  const steps = new Int32Array(w * h)
  for (const [index, { cells }] of cores.entries()) for (const cell of cells) owner[cell] = index

  const isNearInside = (cell: number) => {
    const column = cell % w
    const row = Math.floor(cell / w)
    for (let y = Math.max(0, row - outsideReach); y <= Math.min(h - 1, row + outsideReach); y++) {
      const from = y * w + Math.max(0, column - outsideReach)
      const to = y * w + Math.min(w - 1, column + outsideReach)
      for (let near = from; near <= to; near++) if (inside[near]) return true
    }
    return false
  }
  const queue = cellsWhere(owner, index => index >= 0)
  for (const cell of queue) {
    for (const side of sides) {
      const next = cellBeside(grid, cell, side)
      if (next < 0 || owner[next]! >= 0 || !(inside[next] || isNearInside(next))) continue
      owner[next] = owner[cell]!
      steps[next] = steps[cell]! + 1
      queue.push(next)
    }
  }
  return { owner, steps }
}

function cellsWhere(values: Int32Array, passes: (value: number) => boolean): number[] {
  const cells: number[] = []
  for (let cell = 0; cell < values.length; cell++) if (passes(values[cell]!)) cells.push(cell)
  return cells
}

const pairKey = (a: number, b: number) => `${Math.min(a, b)},${Math.max(a, b)}`

/** Half the width of the bank between two cores. */
export function bankHalfWidths(
  grid: TierGrid,
  { owner, steps }: TierOwners,
): (a: number, b: number) => number {
  const gaps = new Map<string, number[]>()
  for (let cell = 0; cell < owner.length; cell++) {
    if (!grid.inside[cell] || owner[cell]! < 0) continue
    for (const side of [1, 3] as const) {
      const next = cellBeside(grid, cell, side)
      if (next < 0 || !grid.inside[next]) continue
      if (owner[next]! < 0 || owner[next] === owner[cell]) continue
      addTo(gaps, pairKey(owner[cell]!, owner[next]!), steps[cell]! + steps[next]! + 1)
    }
  }
  const halfWidths = new Map<string, number>()
  for (const [pair, found] of gaps) {
    const median = found.sort((a, b) => a - b)[Math.floor(found.length / 2)]!
    halfWidths.set(pair, Math.min(Math.max(0, median - flatMarginM), widestBankM) / 2)
  }
  return (a, b) => halfWidths.get(pairKey(a, b)) ?? 0
}

/** The direction that most of the banks follow, modulo a right angle; the grid is turned. */
export function bankDirection(
  grid: TierGrid,
  { owner }: TierOwners,
  gridAngle: number,
): number | null {
  const borders = new Map<string, number[]>()
  for (let cell = 0; cell < owner.length; cell++) {
    if (!grid.inside[cell] || owner[cell]! < 0) continue
    for (const side of sides) {
      const next = cellBeside(grid, cell, side)
      if (next < 0 || !grid.inside[next]) continue
      if (owner[next]! < 0 || owner[next] === owner[cell]) continue
      addTo(borders, pairKey(owner[cell]!, owner[next]!), cell)
      break
    }
  }
  let sine = 0
  let cosine = 0
  for (const cells of borders.values()) {
    if (cells.length < fewestVotingCells) continue
    const direction = principalAxis(cells, grid.w) + gridAngle
    sine += cells.length * Math.sin(4 * direction)
    cosine += cells.length * Math.cos(4 * direction)
  }
  return sine === 0 && cosine === 0 ? null : Math.atan2(sine, cosine) / 4
}

function principalAxis(cells: readonly number[], w: number): number {
  let meanX = 0
  let meanY = 0
  for (const cell of cells) {
    meanX += (cell % w) / cells.length
    meanY += Math.floor(cell / w) / cells.length
  }
  let xx = 0
  let xy = 0
  let yy = 0
  for (const cell of cells) {
    const dx = (cell % w) - meanX
    const dy = Math.floor(cell / w) - meanY
    xx += dx * dx
    xy += dx * dy
    yy += dy * dy
  }
  return Math.atan2(2 * xy, xx - yy) / 2
}

export interface BankDistances {
  /** Metres from the middle of the nearest bank. */
  distance: Float64Array
  /** The core beyond that bank, or -1 far from any. */
  beyond: Int32Array
}

export function bankDistances(grid: TierGrid, { owner }: TierOwners): BankDistances {
  const distance = new Float64Array(owner.length).fill(Number.POSITIVE_INFINITY)
  const beyond = new Int32Array(owner.length).fill(-1)
  for (let cell = 0; cell < owner.length; cell++) {
    if (owner[cell]! < 0) continue
    for (const side of sides) {
      const next = cellBeside(grid, cell, side)
      if (next < 0 || owner[next]! < 0 || owner[next] === owner[cell]) continue
      distance[cell] = 0.5
      beyond[cell] = owner[next]!
      break
    }
  }
  const queue = cellsWhere(beyond, other => other >= 0)
  for (const cell of queue) {
    if (distance[cell]! >= farthestFromBank) continue
    for (const side of sides) {
      const next = cellBeside(grid, cell, side)
      if (next < 0 || owner[next] !== owner[cell] || beyond[next]! >= 0) continue
      distance[next] = distance[cell]! + 1
      beyond[next] = beyond[cell]!
      queue.push(next)
    }
  }
  return { distance, beyond }
}
