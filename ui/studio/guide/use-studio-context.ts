import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { shapeRowNamer } from '../../../course/draft/shape-rows'
import type { GuideStep } from '../../../course/draft/studio-steps'
import type { StudioContext } from '../../draft/dialogs/studio-context'
import { requestShapeSelect } from '../../draft/shape-select-request'
import { guideAddress } from '../guide-address'
import type { CourseMapEditor } from '../map/course-map-editor'

/** What the lists of changes need to know of the course that the guide shows. */
export function useStudioContext(
  directoryId: string,
  stepId: string,
  steps: readonly GuideStep[],
  { shapes: drafted, stored, sources, doc }: CourseMapEditor,
): StudioContext {
  const navigate = useNavigate()
  const storedSources = doc?.sources
  const namer = useMemo(
    () => shapeRowNamer({ drafted, stored, sources, storedSources, steps }),
    [drafted, stored, sources, storedSources, steps],
  )
  return useMemo(
    () => ({
      namer,
      storedSources,
      onSelect({ featureId, step }) {
        requestShapeSelect(featureId)
        if (step !== stepId) navigate(guideAddress(directoryId, step))
      },
    }),
    [namer, storedSources, stepId, navigate, directoryId],
  )
}
