/** Where the pictures of a course lie, how players have reshaped its ground, and what else is listed as it. */
import type { DraftContent } from '../course/draft/content/draft-content'
import { groundBlockKey } from '../course/live/ground-grid'
import { groundBlocksInForce } from '../course/live/ground-in-force'
import { layerChangesIn } from '../ui/studio/map/drafted-course'
import { placeless, type Shown } from './shown'
import type { Studio } from './studio'

const notMoved = { x: 0, y: 0 }

export function shownGround(studio: Studio, content?: DraftContent): Shown {
  const { canvas, canopy, ground, hasTwin } = studio.course()
  const drafted = studio.drafted(content)
  const pictures = drafted.flatMap(({ align }) =>
    [...align.overlays].map(([overlay, { offset }]) => [overlay, offset] as const),
  )
  const changes = drafted.flatMap(({ map }) => layerChangesIn(map))
  const blocks = groundBlocksInForce(
    ground,
    changes.filter(({ op }) => op === 'groundBlock'),
  )
  return [
    placeless('the pictures', {
      googleInner: notMoved,
      bingOuter: notMoved,
      ...canvas?.overlayOffsets,
      ...Object.fromEntries(pictures),
      canopy: canopyOffsetIn(studio, content) ?? canopy.laid ?? notMoved,
    }),
    placeless(
      'the reshaped ground',
      Object.fromEntries(blocks.map(block => [groundBlockKey(block), block.deltasCm])),
    ),
    placeless('the listings', { hasTwin: hasTwin && !drafted.some(({ merge }) => merge) }),
  ]
}

export const canopyOffsetIn = (studio: Studio, content?: DraftContent) =>
  studio.drafted(content).findLast(({ align }) => align.canopy)?.align.canopy?.offset
