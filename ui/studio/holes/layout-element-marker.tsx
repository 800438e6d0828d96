import { memo } from 'react'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { Point } from '../../../course/geometry/point'

type LayoutElementMarkerProps = {
  element: HoleElement
  x: number
  y: number
  px: number
  colour: string
  selected?: boolean
}

const dark = '#0f172a'
const sizes = { pin: 13.5, aimPoint: 11, dropZone: 11, teeBox: 6 } as const
const ticks: readonly Point[] = [
  [0, -1],
  [0, 1],
  [-1, 0],
  [1, 0],
]

/** A tee, aim point, pin or drop zone on the map; it keeps its size on screen. */
export const LayoutElementMarker = memo(function LayoutElementMarker({
  element,
  x,
  y,
  px,
  colour,
  selected = false,
}: LayoutElementMarkerProps) {
  const { kind, label } = element
  const size = sizes[kind]
  const line = selected ? 3 : 2
  const contrast = colour.toLowerCase() === '#ffffff' ? dark : '#ffffff'
  return (
    <g transform={`translate(${x} ${y}) scale(${px})`}>
      {selected && (
        <circle r={size + 5} fill="none" stroke="#3b82f6" strokeWidth={line} pointerEvents="none" />
      )}
      {kind === 'pin' && (
        <>
          <circle r={0.4 * size} fill={colour} stroke={contrast} strokeWidth={line} />
          <line y2={-2.5 * size} stroke={contrast} strokeWidth={line} />
          <polygon
            points={`0,${-2.5 * size} ${1.8 * size},${-1.8 * size} 0,${-1.1 * size}`}
            fill={colour}
            stroke={contrast}
            strokeWidth={line / 2}
          />
        </>
      )}
      {kind === 'dropZone' && (
        <>
          <circle
            r={size}
            fill={dark}
            fillOpacity={0.55}
            stroke={colour}
            strokeWidth={line}
            strokeDasharray="3 2"
          />
          <text y={3} fill={colour} fontSize={9} fontWeight={700} textAnchor="middle">
            DZ
          </text>
        </>
      )}
      {kind === 'aimPoint' && (
        <g fill="none" stroke={colour} strokeWidth={line}>
          <circle r={size} />
          <circle r={0.5 * size} />
          <circle r={0.15 * size} fill={colour} stroke="none" />
          {ticks.map(([dx, dy]) => (
            <line
              key={`${dx} ${dy}`}
              x1={0.65 * size * dx}
              y1={0.65 * size * dy}
              x2={1.4 * size * dx}
              y2={1.4 * size * dy}
            />
          ))}
        </g>
      )}
      {kind === 'teeBox' && (
        <>
          <circle r={size} fill={colour} stroke="#ffffff" strokeWidth={line} />
          {label && (
            <text
              x={size + 4}
              y={0.35 * size}
              fill="#ffffff"
              fontSize={13}
              fontWeight={600}
              stroke={dark}
              strokeWidth={3}
              paintOrder="stroke"
            >
              {label}
            </text>
          )}
        </>
      )}
    </g>
  )
})
