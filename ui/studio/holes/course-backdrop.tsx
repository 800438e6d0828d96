import { memo } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import { BuiltCanvasOverlay } from '../../course-map/course-map-overlay'
import type { CanvasPlace } from '../../course-map/hole-routes'
import type { MapScene } from '../../map/map-canvas'
import { OverlayImages } from '../../map/overlay-images'
import type { OverlayLayerState } from '../../map/overlay-layers'
import type { CoursePictures } from './use-course-pictures'

type CourseBackdropProps = MapScene & {
  layout: DirectoryHoleLayout
  built: readonly LayoutFeature[] | null
  place: CanvasPlace | null
  pictures: CoursePictures
  unitsPerMetre: number
}

const Shapes = memo(BuiltCanvasOverlay)

/** What lies under the holes: the course's shapes, with pictures below and above them. */
export const CourseBackdrop = memo(function CourseBackdrop(props: CourseBackdropProps) {
  const { layout, built, place, pictures, px, toScene, unitsPerMetre } = props
  const { layers, offsets, survey, tiled, hillshadeUrl } = pictures
  const shapesAt = layers.findIndex(({ id }) => id === 'osm')
  const shapes = layers[shapesAt]
  const images = (state: readonly OverlayLayerState[]) => (
    <OverlayImages
      canvas={layout.canvas}
      {...{ state, hillshadeUrl, offsets, unitsPerMetre, toScene, tiled }}
    />
  )
  return (
    <>
      {images(layers.slice(0, Math.max(0, shapesAt)))}
      <Shapes
        canvas={place}
        mapped={layout.shapes}
        penaltyAreas={layout.penaltyAreas}
        opacity={shapes?.opacity ?? 1}
        hidden={shapes?.visible === false}
        shift={
          survey ? `translate(${survey.x * unitsPerMetre} ${-survey.y * unitsPerMetre})` : undefined
        }
        {...{ built, px, toScene, unitsPerMetre }}
      />
      {images(layers.slice(shapesAt + 1))}
    </>
  )
})
