/** Draws trees and rocks over the map: from far above their cover, then crowns, then each of them. */

import { memoizePerRecord } from '../../../../course/basics/memoize-per-record'
import { isNewRef } from '../../../../course/draft/changes/card-draft-keys'
import { grownBox } from '../../../../course/geometry/canvas-geometry'
import type { AxisBox } from '../../../../course/geometry/point'
import { treeSources } from '../../../../course/sources/trees/placed-tree'
import { boxShown, type CanvasTransform } from '../../../editor/canvas/canvas-transform'
import type { PlantDrag, PlantScene, PlantSpot } from '../stored/plant-scene'
import { keepTreesWhere, type TreeSet, unknownCrownM } from '../stored/tree-set'
import { CanopyCoverageRaster } from './canopy-coverage-raster'
import { createCrownPictures, paintCrowns } from './crown-pictures'
import { type PointSet, thinPoints, treeDetailScale, treeThinningStep } from './thin-points'

/** Pixels a metre, below which single crowns cannot be told apart. */
export const coverageScale = 0.5
const rockColours = { fill: '#44403c', outline: '#d6d3d1' } as const
const leastRockPx = 5
const plantedDotPx = 3

export type MapSquare = { viewOrigin: number; viewExtent: number }
type Sheet = { context: CanvasRenderingContext2D; ratio: number; transform: CanvasTransform }

export function createPlantPainter() {
  const crowns = createCrownPictures()
  const coverage = createCoveragePicture()
  let rockPoints: { of: PlantScene['rocks']; set: PointSet } | null = null

  const rockPointSet = (rocks: PlantScene['rocks']): PointSet => {
    if (rockPoints?.of !== rocks) {
      const x = Float32Array.from(rocks, rock => rock.x)
      const y = Float32Array.from(rocks, rock => rock.y)
      rockPoints = { of: rocks, set: { count: rocks.length, x, y } }
    }
    return rockPoints.set
  }

  function drawTrees(
    { context, ratio, transform }: Sheet,
    { trees }: PlantScene,
    square: MapSquare,
    drag: PlantDrag | null,
  ): boolean {
    const { width, height } = context.canvas
    const scale = transform.scale / ratio
    const box = boxShown(transform, width, height)
    const away = drag?.plant.kind === 'tree' ? drag.plant : null
    context.setTransform(transform.scale, 0, 0, transform.scale, transform.tx, transform.ty)
    if (scale < coverageScale) {
      coverage.draw(context, trees, square)
      return false
    }
    crowns.show(trees, away)
    if (scale < treeDetailScale) {
      return crowns.draw(context, box, transform.scale, rest =>
        coverage.draw(context, trees, square, rest),
      )
    }
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.beginPath()
    for (const set of trees) {
      for (const index of thinPoints(set, grownBox(box, 20), 0)) {
        const x = set.x[index]!
        const y = set.y[index]!
        if (away?.x === x && away.y === y) continue
        addCircle(context, transform, x, y, (set.crown[index]! / 2) * transform.scale)
      }
    }
    paintCrowns(context)
    return false
  }

  function drawRocks(
    { context, ratio, transform }: Sheet,
    { rocks }: PlantScene,
    drag: PlantDrag | null,
  ) {
    if (rocks.length === 0) return
    const { width, height } = context.canvas
    const box = grownBox(boxShown(transform, width, height), 5)
    context.beginPath()
    for (const index of thinPoints(
      rockPointSet(rocks),
      box,
      treeThinningStep(transform.scale / ratio),
    )) {
      const { x, y, d } = rocks[index]!
      const isAway = drag?.plant.kind === 'rock' && drag.plant.x === x && drag.plant.y === y
      if (!isAway) addCircle(context, transform, x, y, rockDotRadius(d, ratio, transform))
    }
    paintRocks(context, ratio)
  }

  /** Answers whether more is to be drawn in the next frame. */
  return (sheet: Sheet, scene: PlantScene, square: MapSquare, drag: PlantDrag | null): boolean => {
    const { context, ratio, transform } = sheet
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.clearRect(0, 0, context.canvas.width, context.canvas.height)
    const isUnfinished = drawTrees(sheet, scene, square, drag)
    context.setTransform(1, 0, 0, 1, 0, 0)
    drawPlanted(sheet, scene, drag)
    drawRocks(sheet, scene, drag)
    if (drag) drawDragged(sheet, drag)

    const { picked } = scene
    const single = picked.length <= 1
    const ringed: readonly PlantSpot[] = picked.length === 0 && drag ? [drag.plant] : picked
    const [dx, dy] = drag ? [drag.x - drag.plant.x, drag.y - drag.plant.y] : [0, 0]
    context.beginPath()
    for (const { x, y, d } of ringed) {
      const radius = Math.max((d / 2) * transform.scale, (single ? 10 : 6) * ratio)
      addCircle(context, transform, x + dx, y + dy, radius)
    }
    context.strokeStyle = '#ffffff'
    context.lineWidth = 2 * ratio
    context.stroke()
    return isUnfinished
  }
}

const rockDotRadius = (d: number, ratio: number, { scale }: CanvasTransform) =>
  Math.max((d / 2) * scale, leastRockPx * ratio)

function addCircle(
  context: CanvasRenderingContext2D,
  { scale, tx, ty }: CanvasTransform,
  x: number,
  y: number,
  radius: number,
) {
  const left = x * scale + tx
  const top = y * scale + ty
  context.moveTo(left + radius, top)
  context.arc(left, top, radius, 0, 2 * Math.PI)
}

function paintRocks(context: CanvasRenderingContext2D, ratio: number) {
  context.fillStyle = rockColours.fill
  context.fill()
  context.strokeStyle = rockColours.outline
  context.lineWidth = ratio
  context.stroke()
}

const playerSource = treeSources.indexOf('player')
const placedByPlayers = memoizePerRecord((set: TreeSet) =>
  keepTreesWhere(set, index => set.source[index] === playerSource),
)

/**
 * What players have planted, or look for, still shows from afar: as many dots as have room. Each press
 * that plants a tree must show, so of new ones none is left out.
 */
function drawPlanted(
  { context, ratio, transform }: Sheet,
  { trees, isSearched }: PlantScene,
  drag: PlantDrag | null,
) {
  const { width, height } = context.canvas
  const box = boxShown(transform, width, height)
  const scale = transform.scale / ratio
  context.beginPath()
  for (const set of trees) {
    const isNew = isNewRef(set.ids[0] ?? '')
    const planted = isNew || isSearched ? set : placedByPlayers(set)
    const step = isNew ? 0 : 2 ** Math.ceil(Math.log2((2 * plantedDotPx) / scale))
    for (const index of thinPoints(planted, box, step)) {
      const x = planted.x[index]!
      const y = planted.y[index]!
      const isAway = drag?.plant.x === x && drag.plant.y === y
      const showsCrown =
        scale >= coverageScale && (planted.crown[index]! / 2) * scale >= plantedDotPx
      if (!isAway && !showsCrown) addCircle(context, transform, x, y, plantedDotPx * ratio)
    }
  }
  paintCrowns(context, 1)
}

function drawDragged({ context, ratio, transform }: Sheet, { plant, x, y }: PlantDrag) {
  context.beginPath()
  if (plant.kind === 'rock') {
    addCircle(context, transform, x, y, rockDotRadius(plant.d || 1, ratio, transform))
    paintRocks(context, ratio)
    return
  }
  const radius = ((plant.d || unknownCrownM) / 2) * transform.scale
  addCircle(context, transform, x, y, Math.max(2 * ratio, radius))
  paintCrowns(context)
}

function createCoveragePicture() {
  let made: {
    square: MapSquare
    coverage: CanopyCoverageRaster
    picture: HTMLCanvasElement
  } | null = null
  let synced: PlantScene['trees'] | null = null

  function pictureOf(trees: PlantScene['trees'], { viewOrigin, viewExtent }: MapSquare) {
    if (made?.square.viewOrigin !== viewOrigin || made.square.viewExtent !== viewExtent) {
      const cellM = Math.max(2, viewExtent / 2048)
      const coverage = new CanopyCoverageRaster(viewOrigin, viewOrigin, viewExtent, cellM)
      const picture = document.createElement('canvas')
      picture.width = coverage.width
      picture.height = coverage.width
      made = { square: { viewOrigin, viewExtent }, coverage, picture }
      synced = null
    }
    const { coverage, picture } = made
    if (synced !== trees) {
      synced = trees
      const cells = coverage.sync(trees)
      const context = cells && picture.getContext('2d')
      if (cells && context) {
        const { x0, y0, x1, y1 } = cells
        const pixels = new ImageData(coverage.rgba, coverage.width)
        context.putImageData(pixels, 0, 0, x0, y0, x1 - x0 + 1, y1 - y0 + 1)
      }
    }
    return made
  }

  return {
    /** Only the part in the box, when there is one. */
    draw(
      context: CanvasRenderingContext2D,
      trees: PlantScene['trees'],
      square: MapSquare,
      part?: AxisBox,
    ) {
      const { coverage, picture } = pictureOf(trees, square)
      const { x0, y0, cellM, width } = coverage
      const end = width * cellM
      const { minX, minY, maxX, maxY } = part ?? {
        minX: x0,
        minY: y0,
        maxX: x0 + end,
        maxY: y0 + end,
      }
      const left = Math.max(minX, x0)
      const top = Math.max(minY, y0)
      const right = Math.min(maxX, x0 + end)
      const bottom = Math.min(maxY, y0 + end)
      if (left >= right || top >= bottom) return
      context.drawImage(
        picture,
        (left - x0) / cellM,
        (top - y0) / cellM,
        (right - left) / cellM,
        (bottom - top) / cellM,
        left,
        top,
        right - left,
        bottom - top,
      )
    },
  }
}
