/** The parts of a draft that are not shapes, as texts that the running game reads. */

import { memoizePerRecord } from '../basics/memoize-per-record'
import type { OverlayOffset } from '../draft/changes/draft-change'
import type { WaterEdgeRun } from '../sources/map/water-edges'
import { type CanvasBlock, groundBlockM, groundSamples } from './ground-grid'

const blockJson = memoizePerRecord((block: CanvasBlock) => JSON.stringify(block))

export function groundBlocksJson(blocks: readonly CanvasBlock[]): string {
  // Courses have thousands of blocks, and an edit changes a few.
  const texts = blocks.map(block => blockJson(block)).join()
  return `{"version":1,"blockMeters":${groundBlockM},"samples":${groundSamples},"blocks":[${texts}]}`
}

const roundToCm = (metres: number) => Math.round(metres * 100) / 100

export const waterEdgesJson = (runs: readonly WaterEdgeRun[], canvasSize: number): string =>
  JSON.stringify({
    version: 2,
    canvasSizeMeters: canvasSize,
    runs: runs.map(({ rim, bank, onCourse, points, rock, reed, wall }) => ({
      rim,
      bank,
      onCourse,
      points: points.map(point => point.map(roundToCm)),
      ...(rock && reed && { rock, reed }),
      ...(wall && { wall }),
    })),
  })

type OverlayAlignment = Pick<OverlayOffset, 'buildId'> & { offset?: OverlayOffset['offset'] | null }

/** Nothing while the draft aligns no picture. */
export function overlayOffsetsJson(overlays: ReadonlyMap<string, OverlayAlignment>): string | null {
  if (overlays.size === 0) return null
  const offsets = [...overlays].map(([overlay, { offset, buildId }]) => [
    overlay,
    offset ? { x: offset.x, y: offset.y, buildId } : { cleared: true, buildId },
  ])
  return JSON.stringify({ version: 1, offsets: Object.fromEntries(offsets) })
}
