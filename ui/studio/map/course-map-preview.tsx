import { useMemo } from 'react'
import { buildStepGroups } from '../../../course/draft/steps/step-groups'
import type { GuideStep } from '../../../course/draft/steps/studio-steps'
import { useStepPlants } from '../trees/planting/use-step-plants'
import { useRockCount } from '../trees/stored/course-plants'
import type { CourseMapEditor } from './course-map-editor'
import { readOnlyDocument, visibilityGroups } from './map-step-document'
import { MapLoading, StudioMap } from './studio-map'
import { useAlignedFrame } from './use-aligned-frame'
import { useAlignedPictures } from './use-map-pictures'
import { useMapHistory } from './use-map-step-history'

type Props = { course: CourseMapEditor; steps: readonly GuideStep[] }

/** The course as its draft has it, to be looked at. */
export const CourseMapPreview = (props: Props) =>
  props.course.doc && props.course.shapes ? <Preview {...props} /> : <MapLoading />

function Preview({ course, steps }: Props) {
  const { treeCount, layerChanges } = course
  const doc = course.doc!
  const shapes = course.shapes!
  const frame = useAlignedFrame(course)
  const { plants, layer } = useStepPlants(doc.courseId, frame, { draft: layerChanges })
  const rockCount = useRockCount(course, frame)
  const { areaShapes: areas } = plants
  const document = useMemo(() => readOnlyDocument(shapes, areas), [shapes, areas])
  const stepGroups = useMemo(() => {
    const groups = buildStepGroups(steps, shapes)
    return visibilityGroups(groups, () => true, { areas, treeCount, rockCount })
  }, [steps, shapes, areas, treeCount, rockCount])
  return (
    <StudioMap
      imageryOnly
      history={useMapHistory(course)}
      doc={doc}
      overlays={useAlignedPictures(course)}
      document={document}
      stepGroups={stepGroups}
      mapLayer={layer}
    />
  )
}
