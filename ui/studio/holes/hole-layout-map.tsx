import { useMemo } from 'react'
import type { Ring } from '../../../course/geometry/point'
import type { LocalProjection } from '../../../course/layout/holes/hole-measures'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { MapCanvas } from '../../map/map-canvas'
import { sceneUnitsPerMetre } from '../../map/map-scene'
import type { MapViewController } from '../../map/map-view-keeper'
import { CourseBackdrop } from './course-backdrop'
import styles from './hole-layout-step.module.css'
import { HoleLayoutToolbar } from './hole-layout-toolbar'
import { HolesOnMap } from './holes-on-map'
import { levelRotation, openingView } from './opening-view'
import type { CoursePictures } from './use-course-pictures'
import type { LayoutEditing } from './use-layout-editing'

type HoleLayoutMapProps = {
  directoryId: string
  layout: DirectoryHoleLayout
  editing: LayoutEditing
  projection: LocalProjection
  greens: readonly Ring[]
  built: readonly LayoutFeature[] | null
  place: CanvasPlace | null
  pictures: CoursePictures
  view: MapViewController | null
  onView(view: MapViewController): void
}

const nowhere: LatLon = { lon: 0, lat: 0 }

export function HoleLayoutMap(props: HoleLayoutMapProps) {
  const { directoryId, layout, editing, projection, greens, built, place, pictures } = props
  const { active, activeHole, visits, placing, actions } = editing
  const origin = layout.center ?? nowhere
  const unitsPerMetre = sceneUnitsPerMetre(origin.lat)
  const opening = useMemo(() => openingView(active, origin.lat), [active, origin])
  const rotate = useMemo(() => levelRotation(layout.canvas), [layout])
  const isPlacing = placing !== null
  return (
    <div className={styles.map} data-placing={isPlacing || undefined}>
      <MapCanvas
        className={styles.canvas}
        origin={origin}
        imagery={false}
        panSpeed
        rotate={rotate}
        openingCentre={opening.centre}
        openingRadiusM={opening.radiusM}
        fitKey={`${directoryId}:${activeHole === null ? '' : visits}`}
        tileLayers={pictures.tileLayers}
        onView={props.onView}
        onPointerDownAt={actions.takeHold}
        onTapAt={actions.tap}
        onPointerMoveAt={(at, event) => {
          if (isPlacing) actions.setCursor(at)
          actions.dragTo(at, event)
        }}
        onPointerUpAt={actions.drop}
      >
        {scene => (
          // May be a new function each time: the parts keep what they have drawn.
          <>
            <CourseBackdrop {...scene} {...{ layout, built, place, pictures, unitsPerMetre }} />
            <HolesOnMap
              {...scene}
              {...{ editing, greens, projection, unitsPerMetre }}
              teeColours={layout.teeColors}
            />
          </>
        )}
      </MapCanvas>
      <HoleLayoutToolbar view={props.view} />
    </div>
  )
}
