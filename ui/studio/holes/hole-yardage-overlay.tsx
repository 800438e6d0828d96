import { memo } from 'react'
import type { Point, Ring } from '../../../course/geometry/point'
import {
  type LocalProjection,
  labelClearance,
  labelPosition,
} from '../../../course/layout/holes/hole-measures'
import type { LayoutHole } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'
import type { MapScene } from '../../map/map-canvas'
import { withTargetFirst } from './hitting-spots'
import type { Placing } from './placing'
import { YardageLine } from './yardage-line'
import { type YardageLineRow, yardageLines } from './yardage-lines'

type HoleYardageOverlayProps = MapScene & {
  hole: LayoutHole
  isPractice: boolean
  greens: readonly Ring[]
  projection: LocalProjection
  placing: Placing | null
  cursor: LatLon | null
  selectedKey: string | null
}

/** The distances on the hole that is being edited. */
export const HoleYardageOverlay = memo(function HoleYardageOverlay(props: HoleYardageOverlayProps) {
  const { isPractice, greens, projection, placing, cursor, selectedKey, px, toScene } = props
  const { toMetres, toLonLat } = projection
  const hole = isPractice ? withTargetFirst(props.hole, selectedKey) : props.hole
  const lines = yardageLines({ hole, greens, toMetres, placing, cursor, selectedKey }).map(
    line => ({
      ...line,
      from: toScene(toLonLat(line.from)),
      to: toScene(toLonLat(line.to)),
    }),
  )
  const centres = labelCentres(lines, px)
  return (
    <g pointerEvents="none">
      {lines.map(({ id, ...line }) => (
        <YardageLine key={id} {...line} px={px} centre={centres[id]} endDot={id === 'green'} />
      ))}
    </g>
  )
})

const directionOf = ({ from, to }: { from: Point; to: Point }): Point => [
  to[0] - from[0],
  to[1] - from[1],
]

/** Around a green labels stand close together and to the aim point, so that some make way. */
function labelCentres(lines: readonly YardageLineRow[], px: number) {
  const centres: Partial<Record<YardageLineRow['id'], Point>> = {}
  const find = (wanted: YardageLineRow['id']) => lines.find(({ id }) => id === wanted)
  const place = (line: YardageLineRow, direction: Point, beside: Point, from: Point) => {
    const extraOffset = labelClearance(from, beside, direction, px)
    return labelPosition(line.from, line.to, px, {
      offsetLabel: true,
      offsetDirection: direction,
      extraOffset,
    })
  }
  const green = find('green')
  if (green) {
    // Seen from afar the line is shorter than its label, and its start would cover that.
    const [x, y] = directionOf(green)
    const middle = labelPosition(green.from, green.to, px)
    const away = labelClearance(middle, green.from, [-y, x], px) / (Math.hypot(x, y) || 1)
    centres.green = [middle[0] - y * away, middle[1] + x * away]
  }
  const [depth, width, front, side] = [find('depth'), find('width'), find('front'), find('side')]
  if (depth && width) {
    const direction = directionOf(width)
    const usual = labelPosition(width.from, width.to, px, { offsetLabel: true })
    centres.width = place(width, direction, labelPosition(depth.from, depth.to, px), usual)
  }
  if (front && side) {
    const direction = directionOf(front)
    const frontCentre = labelPosition(front.from, front.to, px, { offsetLabel: true })
    const usual = labelPosition(side.from, side.to, px, {
      offsetLabel: true,
      offsetDirection: direction,
    })
    centres.front = frontCentre
    centres.side = place(side, direction, frontCentre, usual)
  }
  return centres
}
