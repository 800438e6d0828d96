/** Bands of ground as a satellite ground map shows them. */
import { clipRingToBox } from '../../geometry/canvas-geometry'
import { cleanRing } from '../../geometry/clean-ring'
import type { AxisBox, Ring } from '../../geometry/point'
import { ringArea } from '../../geometry/ring-area'
import { outerContours } from './contours'
import { finishBands, type GroundBand } from './distance-bands'
import { distanceField, farDistance } from './distance-field'
import { emptyMask, fillRingCells, type RasterGrid, ringRasterGrid } from './raster-grid'
import { cleanRings, distanceToRings } from './ring-buffers'

export interface GroundMap {
  /** `cls` is "turf", "lush", "scrub" or "bare". */
  pieces: readonly { cls: string; points: Ring }[]
}

/**
 * Position in the list of kinds decides the label: the kind at index 0 is written as label 1, and
 * label 0 stays free for ground without a piece.
 */
type BandKind = Omit<GroundBand, 'points'>

/** The course and this much around it are rough whatever the map shows. */
const skirtM = 3
const labelRadiusM = 2

/**
 * Turf and lush ground give the same surface everywhere; scrub and bare ground turn into desert
 * when the native ground is desert.
 */
const classSurfaces = new Map<
  string,
  { surface: GroundBand['surface']; inDesert: GroundBand['surface'] }
>([
  ['turf', { surface: 'rough', inDesert: 'rough' }],
  ['lush', { surface: 'deep_rough', inDesert: 'deep_rough' }],
  ['scrub', { surface: 'deep_rough', inDesert: 'desert' }],
  ['bare', { surface: 'rough', inDesert: 'desert' }],
])

/**
 * An unknown class gives undefined. That matches no kind, so groundMapBands drops the piece.
 */
function groundMapSurface(cls: string, nativeGround?: string): GroundBand['surface'] | undefined {
  const row = classSurfaces.get(cls)
  return nativeGround === 'desert' ? row?.inDesert : row?.surface
}

function groundMapGround(cls: string): 'scrub' | 'bare' {
  return cls === 'scrub' ? 'scrub' : 'bare'
}

/**
 * Desert keeps scrub and bare ground as two kinds with the same surface, told apart by `ground`.
 * The order fixes the labels: 1 rough, 2 deep rough, 3 desert scrub, 4 desert bare.
 */
function groundMapBandKinds(nativeGround?: string): BandKind[] {
  const kinds: BandKind[] = [
    { surface: 'rough', band: 'rough' },
    { surface: 'deep_rough', band: 'native' },
  ]
  if (nativeGround !== 'desert') return kinds
  return [
    ...kinds,
    { surface: 'desert', band: 'native', ground: 'scrub' },
    { surface: 'desert', band: 'native', ground: 'bare' },
  ]
}

/**
 * Paints the pieces as labels on one grid, cleans them, then turns each kind into a signed field,
 * negative inside, and traces its contours.
 */
export function groundMapBands(
  { pieces }: GroundMap,
  courseArea: readonly Ring[],
  canvas: AxisBox,
  nativeGround?: string,
): GroundBand[] {
  const kinds = groundMapBandKinds(nativeGround)
  const drawn = pieces
    .map(({ cls, points }) => {
      const surface = groundMapSurface(cls, nativeGround)
      const kind = kinds.findIndex(
        ({ surface: own, ground }) =>
          own === surface && (!ground || ground === groundMapGround(cls)),
      )
      // A piece without a kind gets an empty ring here, so the length filter below removes it
      // together with pieces that clipping leaves with fewer than three points.
      const ring = kind < 0 ? [] : cleanRing(clipRingToBox(points, canvas))
      return { ring, label: kind + 1, area: ringArea(ring) }
    })
    .filter(({ ring }) => ring.length >= 3)
    .sort((a, b) => b.area - a.area)
  const course = cleanRings(courseArea)
  const outlines = [...course, ...drawn.map(({ ring }) => ring)]
  if (outlines.length === 0) return []

  const grid = ringRasterGrid(outlines, skirtM)
  const labels = emptyMask(grid)
  // Smaller pieces come last, so they stay visible on larger ones.
  for (const { ring, label } of drawn) fillRingCells(grid, [ring], labels, label)
  cleanLabels(grid, labels, kinds.length, labelRadiusM)

  // Without a course every sample counts as far away, so the skirt has no say and the labels alone
  // shape the bands.
  const fromCourse =
    course.length > 0
      ? distanceToRings(grid, course)
      : new Float32Array(labels.length).fill(farDistance)
  const field = new Float32Array(labels.length)
  const bands = kinds.flatMap((kind, index) => {
    const isRough = kind.surface === 'rough'
    for (let sample = 0; sample < field.length; sample++) {
      // Half a cell on either side of zero puts the edge midway between a sample of this label and
      // its neighbour: -0.5 and 0.5 for a 1 m cell.
      const inLabel = labels[sample] === index + 1 ? -grid.cell / 2 : grid.cell / 2
      const inSkirt = fromCourse[sample]! - skirtM
      // Rough is joined with the skirt and other kinds are cut back from it. At 1 m from the
      // course the skirt value is -2, so rough gets -2 (inside) and the others get at least 2
      // (outside).
      field[sample] = isRough ? Math.min(inLabel, inSkirt) : Math.max(inLabel, -inSkirt)
    }
    // The contours must be traced before the next kind starts, because all kinds share and
    // overwrite the same field.
    return outerContours(grid, field).map(ring => ({ ring, ...kind }))
  })
  return finishBands(grid, bands)
}

/** Removes parts narrower than about twice the radius, then closes gaps as narrow. */
export function cleanLabels(
  grid: RasterGrid,
  labels: Uint8Array,
  labelCount: number,
  radius: number,
): void {
  const distanceWhere = (isMarked: (index: number) => boolean) => {
    const mask = emptyMask(grid)
    for (let index = 0; index < mask.length; index++) if (isMarked(index)) mask[index] = 1
    return distanceField(grid, mask)
  }
  for (let label = 1; label <= labelCount; label++) {
    if (!labels.includes(label)) continue
    // Depth is the distance to the nearest sample of another label or none. Samples deeper than
    // the radius form the core, and what lies beyond the radius from a core is cleared. Counting
    // sample to sample with a 1 m cell and radius 2, a strip three wide reaches depth 2 and goes;
    // five wide reaches 3 and stays.
    const depth = distanceWhere(index => labels[index] !== label)
    const fromCore = distanceWhere(index => depth[index]! > radius)
    for (let index = 0; index < labels.length; index++) {
      if (labels[index] === label && fromCore[index]! > radius) labels[index] = 0
    }
  }

  const fromLabels = distanceWhere(index => labels[index] !== 0)
  // The same test turned round: open ground wide enough to have a core stays open, and unlabelled
  // samples too far from such a core are gaps to fill.
  const fromOpenGround = distanceWhere(index => fromLabels[index]! > radius)
  let gaps: number[] = []
  for (let index = 0; index < labels.length; index++) {
    if (labels[index] === 0 && fromOpenGround[index]! > radius) gaps.push(index)
  }
  const { w, h } = grid
  // The first labelled neighbour wins, in the order left, right, above, below. The column and row
  // tests keep the lookup from wrapping into another row or leaving the grid.
  const neighbourLabel = (index: number) => {
    const column = index % w
    return (
      (column > 0 && labels[index - 1]) ||
      (column < w - 1 && labels[index + 1]) ||
      (index >= w && labels[index - w]) ||
      (index < w * (h - 1) && labels[index + w]) ||
      0
    )
  }
  // Each round reads all neighbours before it writes, so labels grow one sample per round from
  // every side. Three gap samples between labels 1 and 2 become 1, 0, 2 and then 1, 1, 2.
  while (gaps.length > 0) {
    const found = gaps.map(neighbourLabel)
    const open = gaps.filter((_, at) => found[at] === 0)
    // A round that fills nothing would repeat forever, as happens when no gap touches a label.
    if (open.length === gaps.length) return
    for (const [at, index] of gaps.entries()) labels[index] = found[at]!
    gaps = open
  }
}
