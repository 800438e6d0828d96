/**
 * Pictures of the crowns, in squares that are painted when they come into view. An edit paints only
 * the squares anew in which a crown has changed: all crowns of a course take seconds.
 */
import { boxesMeet, grownBox } from '../../../../course/geometry/canvas-geometry'
import type { AxisBox } from '../../../../course/geometry/point'
import { boxesOf, type TreeSet, widestCrownM } from '../stored/tree-set'

export const treeColours = { fill: '#15803d', outline: '#ecfccb' } as const

const side = 256
const mostPictures = 320
/** Metres around a crown for its outline, and for the least size of small ones. */
const marginM = 5
/** Pixels; smaller crowns would vanish. */
const leastRadius = 1.5
/** New squares wait for the next frame after this; those that an edit changed come first. */
const frameMs = 6
const editMs = 30

type Square = {
  picture: HTMLCanvasElement
  box: AxisBox
  /** The part that is to be painted anew. */
  stale: AxisBox | null
  usedAt: number
}

type Away = { x: number; y: number; d: number }

export function createCrownPictures() {
  const squares = new Map<string, Square>()
  let shown: readonly TreeSet[] = []
  let hidden: Away | null = null
  let clock = 0

  function makeStale(box: AxisBox) {
    for (const square of squares.values()) {
      if (boxesMeet(square.box, box)) square.stale = square.stale ? union(square.stale, box) : box
    }
  }

  function paint(square: Square, resolution: number) {
    const context = square.picture.getContext('2d')
    const { box, stale } = square
    if (!context || !stale) return
    const { minX, minY } = box
    // Whole pixels, or a seam would show.
    const pixel = (metres: number, round: (value: number) => number) =>
      Math.min(side, Math.max(0, round(metres * resolution)))
    const x0 = pixel(stale.minX - minX, Math.floor)
    const y0 = pixel(stale.minY - minY, Math.floor)
    const x1 = pixel(stale.maxX - minX, Math.ceil)
    const y1 = pixel(stale.maxY - minY, Math.ceil)
    context.save()
    context.beginPath()
    context.rect(x0, y0, x1 - x0, y1 - y0)
    context.clip()
    context.clearRect(x0, y0, x1 - x0, y1 - y0)
    context.beginPath()
    for (const set of shown) {
      if (!boxesMeet(grownBox(boxesOf(set).canvas, widestCrownM / 2), stale)) continue
      const { count, x, y, crown } = set
      for (let index = 0; index < count; index++) {
        const radius = Math.max((crown[index]! / 2) * resolution, leastRadius)
        const left = (x[index]! - minX) * resolution
        if (left < x0 - radius - 1 || left > x1 + radius + 1) continue
        const top = (y[index]! - minY) * resolution
        if (top < y0 - radius - 1 || top > y1 + radius + 1) continue
        if (x[index] === hidden?.x && y[index] === hidden?.y) continue
        context.moveTo(left + radius, top)
        context.arc(left, top, radius, 0, 2 * Math.PI)
      }
    }
    paintCrowns(context)
    context.restore()
    square.stale = null
  }

  function forgetOldest() {
    if (squares.size <= mostPictures) return
    const byAge = [...squares].sort(([, a], [, b]) => a.usedAt - b.usedAt)
    for (const [key] of byAge.slice(0, squares.size - mostPictures)) squares.delete(key)
  }

  return {
    /** `away` is a tree that is being dragged. */
    show(sets: readonly TreeSet[], away: Away | null) {
      if (sets !== shown) {
        for (const box of changedPlaces(shown, sets)) makeStale(box)
        shown = sets
      }
      if (hidden?.x === away?.x && hidden?.y === away?.y) return
      for (const tree of [hidden, away]) {
        if (tree) makeStale(boxAt(tree.x, tree.y, tree.d / 2 + marginM))
      }
      hidden = away
    },

    /**
     * Draws what the box shows, in canvas metres. Squares without a picture yet are left to `drawRest`;
     * the answer is whether there are any.
     */
    draw(
      context: CanvasRenderingContext2D,
      box: AxisBox,
      scale: number,
      drawRest: (box: AxisBox) => void,
    ): boolean {
      clock++
      const level = Math.ceil(Math.log2(scale) - 0.25)
      const resolution = 2 ** level
      const metres = side / resolution
      const began = performance.now()
      let isWaiting = false
      const missing: [string, AxisBox][] = []
      const inView: Square[] = []
      for (let row = Math.floor(box.minY / metres); row * metres < box.maxY; row++) {
        for (let column = Math.floor(box.minX / metres); column * metres < box.maxX; column++) {
          const key = `${level}:${row}:${column}`
          const square = squares.get(key)
          if (square) inView.push(square)
          else {
            const [minX, minY] = [column * metres, row * metres]
            missing.push([key, { minX, minY, maxX: minX + metres, maxY: minY + metres }])
          }
        }
      }
      for (const square of inView) {
        if (!square.stale) continue
        if (performance.now() - began < editMs) paint(square, resolution)
        else isWaiting = true
      }
      for (const [key, place] of missing) {
        if (performance.now() - began >= frameMs) {
          isWaiting = true
          drawRest(place)
          continue
        }
        const picture = document.createElement('canvas')
        picture.width = side
        picture.height = side
        const square = { picture, box: place, stale: place, usedAt: clock }
        paint(square, resolution)
        squares.set(key, square)
        inView.push(square)
      }
      for (const square of inView) {
        square.usedAt = clock
        context.drawImage(square.picture, square.box.minX, square.box.minY, metres, metres)
      }
      forgetOldest()
      return isWaiting
    },
  }
}

/** Fills and outlines the circles of the path, under whatever transform is set. */
export function paintCrowns(context: CanvasRenderingContext2D, opacity = 0.45) {
  context.globalAlpha = opacity
  context.fillStyle = treeColours.fill
  context.fill()
  context.globalAlpha = 0.9
  context.strokeStyle = treeColours.outline
  context.lineWidth = 1
  context.stroke()
  context.globalAlpha = 1
}

const union = (a: AxisBox, b: AxisBox): AxisBox => ({
  minX: Math.min(a.minX, b.minX),
  minY: Math.min(a.minY, b.minY),
  maxX: Math.max(a.maxX, b.maxX),
  maxY: Math.max(a.maxY, b.maxY),
})

const boxAt = (x: number, y: number, radius: number): AxisBox => ({
  minX: x - radius,
  minY: y - radius,
  maxX: x + radius,
  maxY: y + radius,
})

/** Where a crown has come, gone or changed. */
function changedPlaces(before: readonly TreeSet[], now: readonly TreeSet[]): AxisBox[] {
  const kept = new Set(now)
  const held = new Set(before)
  const gone = new Map(before.flatMap(set => (kept.has(set) ? [] : [[set.tiles, set]])))
  const boxes: AxisBox[] = []
  for (const set of now) {
    if (held.has(set)) continue
    const earlier = gone.get(set.tiles)
    gone.delete(set.tiles)
    if (earlier) boxes.push(...changesBetween(earlier, set))
    else boxes.push(grownBox(boxesOf(set).canvas, widestCrownM / 2))
  }
  for (const set of gone.values()) boxes.push(grownBox(boxesOf(set).canvas, widestCrownM / 2))
  return boxes
}

/** How far ahead a tree is looked for that one of the sets lacks. */
const mostLacking = 50

/** Both have their trees in the same order, and one may lack some of the other. */
function changesBetween(a: TreeSet, b: TreeSet): AxisBox[] {
  const boxes: AxisBox[] = []
  const note = ({ x, y, crown }: TreeSet, index: number) =>
    boxes.push(boxAt(x[index]!, y[index]!, crown[index]! / 2 + marginM))
  let inA = 0
  let inB = 0
  while (inA < a.count && inB < b.count) {
    if (a.ids[inA] === b.ids[inB]) {
      if (a.x[inA] !== b.x[inB] || a.y[inA] !== b.y[inB] || a.crown[inA] !== b.crown[inB]) {
        note(a, inA)
        note(b, inB)
      }
      inA++
      inB++
      continue
    }
    const ahead = (set: TreeSet, from: number, id: string) => {
      const place = set.ids.indexOf(id, from)
      return place >= 0 && place - from <= mostLacking ? place : -1
    }
    const nextA = ahead(a, inA, b.ids[inB]!)
    const nextB = nextA < 0 ? ahead(b, inB, a.ids[inA]!) : -1
    if (nextA < 0 && nextB < 0) {
      return [a, b].map(set => grownBox(boxesOf(set).canvas, widestCrownM / 2))
    }
    while (inA < nextA) note(a, inA++)
    while (inB < nextB) note(b, inB++)
  }
  while (inA < a.count) note(a, inA++)
  while (inB < b.count) note(b, inB++)
  return boxes
}
