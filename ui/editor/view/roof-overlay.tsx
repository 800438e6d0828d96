/** The roof of the selected building, drawn over its footprint. */
import { memo, useMemo } from 'react'
import { type RoofLine, roofModel } from '../../../course/catalogs/buildings/roof-model'
import type { Point } from '../../../course/geometry/point'
import type { LayoutFeature } from '../../../course/layout/layout-document'

const faceColour = '#fbbf24'
const ridgeColour = '#f8fafc'
const hipColour = 'rgb(203, 213, 225)'

type RoofOverlayProps = {
  shape: LayoutFeature
  /** One pixel of the screen in metres. */
  strokeWidth: number
}

const pointsText = (points: readonly Point[]) => points.map(([x, y]) => `${x},${y}`).join(' ')

export const RoofOverlay = memo(function RoofOverlay({ shape, strokeWidth }: RoofOverlayProps) {
  const { points, osmTags, roofFaces } = shape
  const model = useMemo(() => roofModel(points, osmTags), [points, osmTags])
  const width = 1.5 * strokeWidth
  if (roofFaces && roofFaces.length > 0) {
    return (
      <g data-roof="measured" pointerEvents="none">
        {roofFaces.map(face => (
          <polygon
            key={pointsText(face.points)}
            points={pointsText(face.points)}
            fill={faceColour}
            fillOpacity={0.12}
            stroke={faceColour}
            strokeWidth={0.75 * width}
            strokeLinejoin="round"
          />
        ))}
      </g>
    )
  }
  if (!model) return null
  const line = (stroke: string, lineWidth: number) => (ends: RoofLine) => {
    const [[x1, y1], [x2, y2]] = ends
    const key = pointsText(ends)
    return <line key={key} {...{ x1, y1, x2, y2 }} stroke={stroke} strokeWidth={lineWidth} />
  }
  const { shape: form, hips, ridges, downSlope } = model
  return (
    <g data-roof={form} strokeLinecap="round" pointerEvents="none">
      {hips.map(line(hipColour, 0.75 * width))}
      {ridges.map(line(ridgeColour, width))}
      {downSlope && (
        <>
          {line(ridgeColour, width)(downSlope)}
          <polygon points={pointsText(arrowHead(downSlope, width))} fill={ridgeColour} />
        </>
      )}
    </g>
  )
})

function arrowHead([[x1, y1], [x2, y2]]: RoofLine, width: number): Point[] {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1
  const [dx, dy] = [(x2 - x1) / length, (y2 - y1) / length]
  const head = Math.min(0.4 * length, Math.max(4 * width, 0.25 * length))
  const corner = (side: number): Point => [
    x2 - head * dx - side * 0.6 * head * dy,
    y2 - head * dy + side * 0.6 * head * dx,
  ]
  return [[x2, y2], corner(1), corner(-1)]
}
