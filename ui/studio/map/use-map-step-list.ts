import { useMemo } from 'react'
import { byId } from '../../../course/basics/by-id'
import {
  shapeKindWords,
  shapeOriginLabel,
  shapeTitles,
} from '../../../course/draft/shapes/shape-names'
import { buildStepGroups } from '../../../course/draft/steps/step-groups'
import type { GuideStep } from '../../../course/draft/steps/studio-steps'
import type { Plants } from '../trees/planting/plant-store'
import { areaOfShape, treeAreaNames, treeAreaOrigin } from '../trees/stored/drawn-tree-areas'
import type { ReadyCourse } from './course-map-editor'
import { mapShapeList, renameEdits, shapeToSelect } from './map-shape-list'
import { stepFeatureIds } from './map-step-document'
import { usePlacedModelNames } from './use-placed-model-names'

type StepShapes = {
  step: GuideStep
  steps: readonly GuideStep[]
  own: ReadonlySet<string>
  /** Those that the step edits. */
  treeAreas: Plants['areaShapes']
}

const newId = () => crypto.randomUUID()

/** The list of a step's shapes beside its map, with the names that they have on the course and in the draft. */
export function useMapStepList(
  course: ReadyCourse,
  { areas, areaShapes, store }: Plants,
  { step, steps, own, treeAreas }: StepShapes,
) {
  const { doc, shapes, sources, stored, latest, apply } = course
  const storedSources = doc.sources
  const modelNames = usePlacedModelNames(shapes)
  const modelsOnCourse = usePlacedModelNames(stored)
  const titlesOnCourse = useMemo(() => {
    if (!stored) return undefined
    const ids = stepFeatureIds(buildStepGroups(steps, stored), step.id)
    return shapeTitles(stored, storedSources, [...ids], modelsOnCourse)
  }, [stored, storedSources, steps, step.id, modelsOnCourse])
  const areaNames = useMemo(() => treeAreaNames(areas, areaShapes), [areas, areaShapes])
  const list = useMemo(() => {
    if (!sources) return undefined
    const ids = [...own, ...treeAreas.map(({ id }) => id)]
    const withAreas = { ...shapes, features: [...shapes.features, ...treeAreas] }
    const ownNames = new Map([...modelNames, ...areaNames])
    return mapShapeList(withAreas, sources, ids, ownNames, titlesOnCourse)
  }, [sources, own, treeAreas, shapes, modelNames, areaNames, titlesOnCourse])

  const originOf = useMemo(() => shapeOriginLabel(storedSources), [storedSources])
  const { renameArea } = store
  return useMemo(
    () =>
      list && {
        ...list,
        origin: (id: string) => {
          const area = areaOfShape(areas, id)
          return area ? treeAreaOrigin(area) : originOf(shapes.sources.get(id))
        },
        kindWords(id: string) {
          const shape = byId(shapes.features).get(id)
          return shape && shapeKindWords(shape, shapes.sources.get(id)?.role)
        },
        storedTags: (id: string) => stored && (byId(stored.features).get(id)?.osmTags ?? null),
        selects: (id: string) => shapeToSelect(shapes, id),
        onRename(id: string, name: string) {
          const now = latest()
          if (areaOfShape(areas, id)) renameArea(id, name)
          else if (now.sources && now.shapes) {
            apply(renameEdits(now.shapes, now.sources, id, name, newId))
          }
        },
      },
    [list, areas, renameArea, originOf, shapes, stored, latest, apply],
  )
}
