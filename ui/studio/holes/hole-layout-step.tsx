import { useQuery } from '@tanstack/react-query'
import { memo, useEffect, useMemo, useState } from 'react'
import { localMetreProjection } from '../../../course/layout/holes/hole-measures'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import { greenOutlines } from '../../course-map/hole-routes'
import { golfSurfaceFeatures } from '../../course-map/mapped-shapes'
import { holeLayoutQuery } from '../../course-map/use-course-hole-layout'
import { showAll } from '../../editor/editor-commands'
import { isFieldKeyEvent } from '../../frame/is-field-key-event'
import { ReadState } from '../../frame/read-state'
import type { MapViewController } from '../../map/map-view-keeper'
import { OverlayLayersControl } from '../../map/overlay-layers-control'
import { pictureListFoldsBelow } from '../../map/sidebar-fold'
import { StudioSidebar } from '../../map/studio-sidebar'
import type { StepBodyProps } from '../step-body-props'
import { HoleLayoutMap } from './hole-layout-map'
import styles from './hole-layout-step.module.css'
import { HoleList } from './hole-list'
import { useCoursePictures } from './use-course-pictures'
import { useHeightmapSlope } from './use-heightmap-slope'
import { useLayoutEditing } from './use-layout-editing'

const Overlays = memo(OverlayLayersControl)

/** Where each hole's tees, aim point, pins and drop zones stand, and which number it plays under. */
export default function HoleLayoutStep(props: StepBodyProps) {
  const read = useQuery(holeLayoutQuery(props.directoryId, null))
  const { data, dataUpdatedAt } = read
  if (data) return <HoleLayoutView {...props} layout={data} readAt={dataUpdatedAt} />
  return (
    <ReadState
      isWhole
      read={read}
      loading="Reading the course's layout…"
      failed="The layout could not be read"
    />
  )
}

type ViewProps = StepBodyProps & { layout: DirectoryHoleLayout; readAt: number }

function HoleLayoutView(props: ViewProps) {
  const { course, directoryId, layout, readAt } = props
  const { lon = 0, lat = 0 } = layout.center ?? {}
  const projection = useMemo(() => localMetreProjection({ lon, lat }), [lon, lat])
  const features = course.shapes?.features ?? null
  const place = course.doc?.canvas ?? layout.canvas ?? null
  const built = useMemo(() => golfSurfaceFeatures(features), [features])
  const greens = useMemo(
    () => greenOutlines(built, place, layout.shapes, projection.toMetres),
    [built, place, layout, projection],
  )
  const editing = useLayoutEditing({
    directoryId,
    layout,
    readAt,
    projection,
    greens,
  })
  const pictures = useCoursePictures(directoryId, layout, readAt)
  const slope = useHeightmapSlope(layout.canvas ?? null)
  const [view, setView] = useState<MapViewController | null>(null)
  const { stopPlacing } = editing.actions
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (isFieldKeyEvent(event)) return
      if (event.key === 'Escape') stopPlacing()
      const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey
      if (isPlain && showAll.keys.includes(event.key)) view?.reset()
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [stopPlacing, view])

  return (
    <div className={styles.step}>
      <StudioSidebar
        id="studio-layout-holes"
        side="left"
        label="Holes"
        tour="layout-holes"
        className={styles.holes}
      >
        <HoleList layout={layout} editing={editing} slope={slope} />
      </StudioSidebar>
      <HoleLayoutMap
        directoryId={directoryId}
        layout={layout}
        editing={editing}
        projection={projection}
        greens={greens}
        built={built}
        place={place}
        pictures={pictures}
        view={view}
        onView={setView}
      />
      <StudioSidebar
        id="studio-layout-overlays"
        side="right"
        label="Overlays"
        foldsBelow={pictureListFoldsBelow}
        className={styles.overlays}
      >
        <Overlays
          canvas={layout.canvas}
          state={pictures.layers}
          onChange={pictures.setLayers}
          hillshadeUrl={pictures.hillshadeUrl}
          tiled={pictures.tiled}
        />
      </StudioSidebar>
    </div>
  )
}
