import { useMemo } from 'react'
import { useNavigate } from 'react-router'
import { shapeRowNamer } from '../../../course/draft/list/shape-rows'
import type { GuideStep } from '../../../course/draft/steps/studio-steps'
import type { StudioContext } from '../../draft/dialogs/studio-context'
import { requestShapeSelect } from '../../draft/shape-select-request'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { guideAddress } from '../guide-address'
import type { CourseMapEditor } from '../map/course-map-editor'
import { usePlacedModelNames } from '../map/use-placed-model-names'

/** What the lists of changes need to know of the course that the guide shows. */
export function useStudioContext(
  directoryId: string,
  stepId: string,
  steps: readonly GuideStep[],
  { state, shapes: drafted, stored, sources, doc }: CourseMapEditor,
): StudioContext {
  const navigate = useNavigate()
  const { confirmLeave } = useUnsavedGuard()
  const storedSources = doc?.sources
  const hasMap = state === 'loading' || state === 'ready'
  // A model that the draft takes off the course is still told by its name.
  const features = useMemo(
    () => [...(stored?.features ?? []), ...(drafted?.features ?? [])],
    [stored, drafted],
  )
  const modelNames = usePlacedModelNames({ features })
  const namer = useMemo(
    () => shapeRowNamer({ drafted, stored, sources, storedSources, steps, modelNames }),
    [drafted, stored, sources, storedSources, steps, modelNames],
  )
  return useMemo(
    () => ({
      namer,
      storedSources,
      hasMap,
      async onSelect({ featureId, step }) {
        if (step !== stepId && !(await confirmLeave())) return
        requestShapeSelect(featureId)
        if (step !== stepId) await navigate(guideAddress(directoryId, step))
      },
    }),
    [namer, storedSources, hasMap, stepId, confirmLeave, navigate, directoryId],
  )
}
