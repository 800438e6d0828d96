import { useCallback, useMemo } from 'react'
import { curvePathData } from '../../course/geometry/curve-path'
import type { LayoutFeature } from '../../course/layout/records'
import { frameFit } from '../map/frame-fit'
import { MapCanvas, type MapScene } from '../map/map-canvas'
import { overlayImageMatrix } from '../map/overlay-matrix'
import styles from './layout-picture-page.module.css'
import { useLargeCourse } from './use-large-course'

/** For development: the stand-in server's large course on the map that pages share. */
export default function MapPicturePage() {
  const { layout, frame, status } = useLargeCourse()
  const shapes = useMemo(
    () =>
      layout?.layers.flatMap(({ featureIds }) => {
        const ids = new Set(featureIds)
        return layout.features.filter(({ id }) => ids.has(id)).map(shapeOf)
      }),
    [layout],
  )
  const matrix = useMemo(
    () => frame && { fit: frameFit(frame), canvasSizeMeters: frame.canvasSize },
    [frame],
  )
  // The same element each time, so that a zoom leaves the thousands of shapes alone.
  const drawn = useMemo(() => <g>{shapes}</g>, [shapes])
  const draw = useCallback(
    ({ toScene }: MapScene) =>
      matrix && (
        <g transform={`matrix(${overlayImageMatrix(matrix, toScene, 'metres')})`}>{drawn}</g>
      ),
    [matrix, drawn],
  )
  if (!frame) return <output className={styles.status}>{status}</output>
  const [lon, lat] = frame.center
  return (
    <div className={styles.page}>
      <MapCanvas
        className={styles.map}
        origin={{ lon, lat }}
        openingRadiusM={frame.canvasSize / 2}
        touchPan
        zoomButtons
        labels
        status={!layout && <output className={styles.status}>{status}</output>}
      >
        {draw}
      </MapCanvas>
    </div>
  )
}

function shapeOf(feature: LayoutFeature) {
  const { id, points, bezierControls = [], color, renderType, strokeWidth, pointRadius } = feature
  if (renderType === 'point') {
    const [x, y] = points[0]!
    return <circle key={id} cx={x} cy={y} r={pointRadius ?? 2} fill={color} fillOpacity={0.6} />
  }
  const isLine = renderType === 'line'
  return (
    <path
      key={id}
      d={curvePathData(points, bezierControls, !isLine)}
      fill={isLine ? 'none' : color}
      fillOpacity={0.4}
      stroke={color}
      strokeWidth={isLine ? strokeWidth : 0.3}
    />
  )
}
