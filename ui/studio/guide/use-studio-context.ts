import { useMemo, useRef } from 'react'
import { useNavigate } from 'react-router'
import {
  isPlacedByNoun,
  type RowPlace,
  type ShapeRowNamer,
  shapeRowNamer,
} from '../../../course/draft/list/shape-rows'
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
  const namerNow = useMemo(
    () => shapeRowNamer({ drafted, stored, sources, storedSources, steps, modelNames }),
    [drafted, stored, sources, storedSources, steps, modelNames],
  )
  const namer = useLastingNames(namerNow, storedSources)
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

/** By row, what somebody has deleted: it is still called what it was when that was found out. */
const lastPlaces = new Map<string, RowPlace>()

/** What others have deleted is only known to the `version` before. */
function useLastingNames(namer: ShapeRowNamer, version: unknown): ShapeRowNamer {
  const last = useRef({ namer, version })
  const before = useRef(namer)
  if (last.current.version !== version) before.current = last.current.namer
  last.current = { namer, version }
  return useMemo(() => {
    const old = before.current
    return {
      ...namer,
      shape(change) {
        const place = namer.shape(change)
        if (!isPlacedByNoun(place)) return place
        const { id } = place.row
        const { group, row } = old.shape(change)
        if (row.id !== id) lastPlaces.set(id, { group, row: { id: `was:${id}`, title: row.title } })
        return lastPlaces.get(id) ?? place
      },
    }
  }, [namer])
}
