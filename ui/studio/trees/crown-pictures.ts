/**
 * Pictures of the crowns, in squares that are painted when they come into view. An edit paints only
 * the squares anew in which a crown has changed: all crowns of a course take seconds.
 */
import { boxesMeet, grownBox } from '../../../course/geometry/canvas-geometry'
import type { AxisBox, Point } from '../../../course/geometry/point'
import { boxesOf, type TreeSet } from './tree-set'

export const treeColours = { fill: '#15803d', outline: '#ecfccb' } as const

const side = 256
const mostPictures = 320
/** Pixels; smaller crowns would vanish. */
const leastRadius = 1.5
/** New squares wait for the next frame after this; those that an edit changed come first. */
const frameMs = 6
const editMs = 30

type Square = { picture: HTMLCanvasElement; box: AxisBox; isStale: boolean; usedAt: number }

export type CrownPictures = ReturnType<typeof createCrownPictures>

export function createCrownPictures() {
  const squares = new Map<string, Square>()
  let shown: readonly TreeSet[] = []
  let hidden: Point | null = null
  let clock = 0

  function makeStale(box: AxisBox) {
    for (const square of squares.values()) {
      if (!square.isStale && boxesMeet(square.box, box)) square.isStale = true
    }
  }

  function paint(square: Square, resolution: number) {
    const context = square.picture.getContext('2d')
    if (!context) return
    const { minX, minY } = square.box
    context.clearRect(0, 0, side, side)
    context.beginPath()
    for (const set of shown) {
      if (!boxesMeet(grownBox(boxesOf(set).canvas, 40), square.box)) continue
      const { count, x, y, crown } = set
      for (let index = 0; index < count; index++) {
        const radius = Math.max((crown[index]! / 2) * resolution, leastRadius)
        const left = (x[index]! - minX) * resolution
        if (left < -radius - 1 || left > side + radius + 1) continue
        const top = (y[index]! - minY) * resolution
        if (top < -radius - 1 || top > side + radius + 1) continue
        if (hidden && x[index] === hidden[0] && y[index] === hidden[1]) continue
        context.moveTo(left + radius, top)
        context.arc(left, top, radius, 0, 2 * Math.PI)
      }
    }
    paintCrowns(context)
    square.isStale = false
  }

  function forgetOldest() {
    if (squares.size <= mostPictures) return
    const byAge = [...squares].sort(([, a], [, b]) => a.usedAt - b.usedAt)
    for (const [key] of byAge.slice(0, squares.size - mostPictures)) squares.delete(key)
  }

  return {
    /** `without` is the place of a tree that is being dragged. */
    show(sets: readonly TreeSet[], without: Point | null) {
      if (sets !== shown) {
        for (const box of changedPlaces(shown, sets)) makeStale(box)
        shown = sets
      }
      if (hidden?.[0] === without?.[0] && hidden?.[1] === without?.[1]) return
      for (const point of [hidden, without]) {
        if (point) makeStale(boxAt(point[0], point[1], 40))
      }
      hidden = without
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
        if (!square.isStale) continue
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
        const square = { picture, box: place, isStale: true, usedAt: clock }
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

const boxAt = (x: number, y: number, radius: number): AxisBox => ({
  minX: x - radius,
  minY: y - radius,
  maxX: x + radius,
  maxY: y + radius,
})

/** Above this many, one box around them all is quicker. */
const mostSinglePlaces = 64

/** Where a crown has come, gone or changed. */
function changedPlaces(before: readonly TreeSet[], now: readonly TreeSet[]): AxisBox[] {
  const held = new Set(before)
  const kept = new Set(now)
  const crowns = new Map<number, { count: number; box: AxisBox }>()
  const tally = (sets: Iterable<TreeSet>, others: ReadonlySet<TreeSet>, by: 1 | -1) => {
    for (const set of sets) {
      if (others.has(set)) continue
      const { count, x, y, crown } = set
      for (let index = 0; index < count; index++) {
        const key = crownKey(x[index]!, y[index]!, crown[index]!)
        const known = crowns.get(key)
        if (known) known.count += by
        else {
          const box = boxAt(x[index]!, y[index]!, crown[index]! / 2 + 3)
          crowns.set(key, { count: by, box })
        }
      }
    }
  }
  tally(before, kept, -1)
  tally(now, held, 1)
  const boxes = [...crowns.values()].flatMap(({ count, box }) => (count === 0 ? [] : [box]))
  if (boxes.length <= mostSinglePlaces) return boxes
  return [
    boxes.reduce((a, b) => ({
      minX: Math.min(a.minX, b.minX),
      minY: Math.min(a.minY, b.minY),
      maxX: Math.max(a.maxX, b.maxX),
      maxY: Math.max(a.maxY, b.maxY),
    })),
  ]
}

/** Decimetres of all three in one whole number. */
const crownKey = (x: number, y: number, crown: number) =>
  ((Math.round(10 * x) + 2 ** 20) * 2 ** 21 + (Math.round(10 * y) + 2 ** 20)) * 2 ** 10 +
  Math.min(1023, Math.round(10 * crown))
