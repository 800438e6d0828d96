import type { Point } from '../../../course/geometry/point'
import { labelBoxSize, labelPosition, routeWhite } from '../../../course/layout/holes/hole-measures'
import type { YardageLineRow } from './yardage-lines'

/** In the scene, whose units are `px` to a pixel. */
type YardageLineProps = Omit<YardageLineRow, 'id'> & {
  px: number
  /** Of the label; the middle of the line when left out. */
  centre?: Point
  endDot?: boolean
}

/** A dashed line with its length. */
export function YardageLine(props: YardageLineProps) {
  const { from, to, px, yards, subtitle, centre = labelPosition(from, to, px), endDot } = props
  const { w, h } = labelBoxSize(px)
  const height = subtitle ? h + 13 * px : h
  const turn = (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI
  // The text never stands upside down.
  const upright = Math.abs(turn) > 90 ? turn + 180 : turn
  const top = -height / 2
  return (
    <g>
      <line
        x1={from[0]}
        y1={from[1]}
        x2={to[0]}
        y2={to[1]}
        stroke={routeWhite}
        strokeWidth={2.5 * px}
        strokeDasharray={`${7 * px} ${4 * px}`}
        opacity={0.85}
      />
      {endDot && (
        <circle
          cx={to[0]}
          cy={to[1]}
          r={4.5 * px}
          fill={routeWhite}
          stroke="rgba(0, 0, 0, 0.8)"
          strokeWidth={1.5 * px}
        />
      )}
      <g transform={`translate(${centre[0]} ${centre[1]}) rotate(${upright})`} textAnchor="middle">
        <rect x={-w / 2} y={top} width={w} height={height} rx={4 * px} fill="rgba(0, 0, 0, 0.8)" />
        <text
          y={subtitle ? top + (4 + 0.85 * 17) * px : 0.35 * 17 * px}
          fill={routeWhite}
          fontSize={17 * px}
          fontWeight={600}
        >
          {yards} yds
        </text>
        {subtitle && (
          <text y={height / 2 - 5 * px} fill="#d1d5db" fontSize={11 * px}>
            {subtitle}
          </text>
        )}
      </g>
    </g>
  )
}
