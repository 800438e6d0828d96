import { useCallback, useMemo, useState } from 'react'
import { curvePathData } from '../../course/geometry/curve-path'
import type { LayoutFeature } from '../../course/layout/layout-document'
import { HelpHeading } from '../map/help-popover'
import { useCanvasHillshade } from '../map/hillshade'
import { MapCanvas, type MapScene } from '../map/map-canvas'
import { sceneUnitsPerMetre } from '../map/map-scene'
import { OverlayImages } from '../map/overlay-images'
import { overlayLayersFor } from '../map/overlay-layers'
import { OverlayLayersControl } from '../map/overlay-layers-control'
import { overlayImageMatrix } from '../map/overlay-matrix'
import { StudioSidebar } from '../map/studio-sidebar'
import styles from './layout-picture-page.module.css'
import { useLargeCourse } from './use-large-course'

/** For development: the stand-in server's large course on the map that pages share. */
export default function MapPicturePage() {
  const { layout, frame, canvas, status } = useLargeCourse()
  const [layers, setLayers] = useState(() => overlayLayersFor(null))
  const shading = layers.some(({ id, visible }) => id === 'hillshade' && visible)
  const hillshade = useCanvasHillshade(canvas, shading)
  const shapes = useMemo(
    () =>
      layout?.layers.flatMap(({ featureIds }) => {
        const ids = new Set(featureIds)
        return layout.features.filter(({ id }) => ids.has(id)).map(shapeOf)
      }),
    [layout],
  )
  const course = layers.find(({ id }) => id === 'osm')!
  // The same element each time, so that a zoom leaves the thousands of shapes alone.
  const drawn = useMemo(() => <g>{shapes}</g>, [shapes])
  const draw = useCallback(
    ({ toScene }: MapScene) =>
      canvas && (
        <>
          <OverlayImages
            canvas={canvas}
            state={layers}
            hillshadeUrl={hillshade}
            toScene={toScene}
            unitsPerMetre={sceneUnitsPerMetre(canvas.fit.origin.lat)}
          />
          {course.visible && (
            <g
              transform={`matrix(${overlayImageMatrix(canvas, toScene, 'metres')})`}
              opacity={course.opacity}
            >
              {drawn}
            </g>
          )}
        </>
      ),
    [canvas, layers, hillshade, course, drawn],
  )
  if (!frame) return <output className={styles.status}>{status}</output>
  const [lon, lat] = frame.center
  return (
    <div className={styles.page}>
      <div className={styles.columns}>
        <StudioSidebar id="dev-map-help" side="left" label="Help" className={styles.sidebar}>
          <HelpHeading text="Drawing" topic="drawing" />
          <HelpHeading text="Node types" topic="nodes" />
        </StudioSidebar>
        <MapCanvas
          className={styles.map}
          origin={{ lon, lat }}
          openingRadiusM={frame.canvasSize / 2}
          zoomButtons
          labels
          status={!layout && <output className={styles.status}>{status}</output>}
        >
          {draw}
        </MapCanvas>
        <StudioSidebar id="dev-map-layers" side="right" label="Layers" className={styles.sidebar}>
          <OverlayLayersControl
            canvas={canvas}
            state={layers}
            onChange={setLayers}
            hillshadeUrl={hillshade}
          />
        </StudioSidebar>
      </div>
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
