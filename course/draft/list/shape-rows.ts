/** Finds the place of a changed shape in the list of changes: its step, and its name there. */

import type { LayoutDocument } from '../../layout/layout-document'
import { once } from '../../once'
import type { PreparedSources } from '../../sources/document/prepared-sources'
import { holesRenumbered } from '../shapes/map-edit-subjects'
import { sourceKeyOf } from '../shapes/shape-keys'
import { shapeTitles } from '../shapes/shape-names'
import { buildStepGroups, type StepGroup } from '../steps/step-groups'
import { type GuideStep, guideSteps } from '../steps/studio-steps'
import type { MapChangeSummary } from '../words/map-edit-words'
import {
  type ChangeGroupHead,
  type ChangeRowHead,
  courseSettingsGroup,
  type ShapeSelection,
  stepGroup,
  stepOrder,
} from './change-list'

export type RowPlace = { group: ChangeGroupHead; row: ChangeRowHead }

export type ChangedShape = Pick<MapChangeSummary, 'key' | 'kind' | 'noun' | 'shape' | 'setting'>

export type ShapeRowNamer = {
  shape(change: ChangedShape): RowPlace
  water(waterId: string): RowPlace
  /** Goes through the course before anybody waits for it. */
  prepare(): void
}

/** The course as it is shown; missing while it is still being built. */
export type NamedCourse = {
  /** With the draft's edits. */
  drafted?: LayoutDocument
  sources?: PreparedSources
  /** As the server has it. */
  stored?: LayoutDocument
  storedSources?: PreparedSources
  /** Those of the course. */
  steps?: readonly GuideStep[]
  /** By shape, what the models that players placed are called. */
  modelNames?: ReadonlyMap<string, string>
}

/** The course is gone through when the first shape is asked for, which takes a moment. */
export function shapeRowNamer({
  drafted,
  sources,
  stored,
  storedSources = sources,
  steps = guideSteps,
  modelNames,
}: NamedCourse = {}): ShapeRowNamer {
  const storedIndex = once(
    () => stored && storedSources && shapeIndex(stored, storedSources, steps, modelNames),
  )
  const draftedIndex = once(
    () =>
      drafted &&
      sources &&
      shapeIndex(drafted, sources, steps, modelNames, step => storedIndex()?.titlesOf(step)),
  )

  const placeIn = (
    index: typeof draftedIndex,
    find: (index: ShapeIndex) => string | undefined,
    isSelectable: boolean,
  ): RowPlace | undefined => {
    const shapes = index()
    const featureId = shapes && find(shapes)
    const group = featureId !== undefined && shapes?.groupOf.get(featureId)
    if (!shapes || !group) return undefined
    const { id, label, step } = group
    const select: ShapeSelection = { featureId, step }
    return {
      group: { id, label, order: stepOrder(step) + (id === step ? 0 : 0.5) },
      row: {
        id: `shape:${featureId}`,
        title: shapes.titlesOf(step).get(featureId) ?? featureId,
        ...(isSelectable && { select }),
      },
    }
  }

  return {
    prepare() {
      for (const index of [draftedIndex(), storedIndex()]) {
        for (const { step } of new Set(index?.groupOf.values())) index?.titlesOf(step)
      }
    },
    shape(change) {
      const { key, kind, shape, setting, noun } = change
      if (setting !== undefined) {
        return { group: courseSettingsGroup, row: { id: `setting:${setting}`, title: setting } }
      }
      const find = ({ byKey, byUnit }: ShapeIndex) =>
        shape === undefined ? (byUnit.get(key) ?? byKey.get(key)) : byKey.get(shape)
      const found =
        kind === 'removed'
          ? (placeIn(storedIndex, find, false) ?? placeIn(draftedIndex, find, false))
          : (placeIn(draftedIndex, find, true) ?? placeIn(storedIndex, find, false))
      return found ?? placeByNoun({ key, noun, shape })
    },
    water(waterId) {
      const find = ({ byWater }: ShapeIndex) => byWater.get(waterId)
      const place = placeIn(draftedIndex, find, true) ?? placeIn(storedIndex, find, false)
      const id = `water:${waterId}`
      return place
        ? { ...place, row: { ...place.row, id } }
        : { group: stepGroup('golf', 'Golf'), row: { id, title: 'A water body' } }
    },
  }
}

const nounGroups: ReadonlyMap<string, string> = new Map([
  ['Hole routing', 'Holes'],
  ['Tree', 'Trees'],
  ['Tree area', 'Trees'],
  ['Shape', 'Other shapes'],
])

export const isPlacedByNoun = ({ row }: RowPlace) => row.id.startsWith('key:')

/** For what no shape of the course answers to. */
function placeByNoun({ key, noun, shape }: Pick<ChangedShape, 'key' | 'noun' | 'shape'>): RowPlace {
  if (key === holesRenumbered) {
    const order = stepOrder('layout') - 0.5
    return {
      group: { id: 'noun:holes', label: 'Holes', order },
      row: { id: 'hole-order', title: 'Hole order' },
    }
  }
  if (key.startsWith('slots:')) {
    return {
      group: stepGroup('trees', 'Trees'),
      row: { id: key, title: 'Trees from the canopy map' },
    }
  }
  const label = nounGroups.get(noun) ?? noun
  const name = shape ?? key
  const ending = name.replace(/[^A-Za-z0-9]/g, '').slice(-4)
  return {
    group: { id: `noun:${label}`, label, order: guideSteps.length },
    row: { id: `key:${name}`, title: `${noun === 'Shape setting' ? 'Shape' : noun} ${ending}` },
  }
}

type ShapeIndex = {
  groupOf: ReadonlyMap<string, StepGroup>
  byUnit: ReadonlyMap<string, string>
  byKey: ReadonlyMap<string, string>
  byWater: ReadonlyMap<string, string>
  titlesOf(step: string): ReadonlyMap<string, string>
}

function shapeIndex(
  shapes: LayoutDocument,
  sources: PreparedSources,
  steps: readonly GuideStep[],
  modelNames?: ReadonlyMap<string, string>,
  titlesOnCourse?: (step: string) => ReadonlyMap<string, string> | undefined,
): ShapeIndex {
  const groups = buildStepGroups(steps, shapes)
  const groupOf = new Map<string, StepGroup>()
  for (const group of groups) for (const id of group.featureIds) putFirst(groupOf, id, group)

  const waterOf = new Map(
    sources.pointLists.flatMap(({ id, water }) => (water?.id ? [[id, water.id]] : [])),
  )
  const byUnit = new Map<string, string>()
  const byKey = new Map<string, string>()
  const byWater = new Map<string, string>()
  for (const [featureId, source] of shapes.sources) {
    if (!groupOf.has(featureId)) continue
    const waterId = waterOf.get(source.pointsId ?? '')
    // An island has its lake's row, also when the lake is gone.
    const isWater = waterId !== undefined && source.role !== 'water-island'
    if (isWater) putFirst(byWater, waterId, featureId)
    for (const unitId of source.unitIds) putFirst(byUnit, unitId, featureId)
    const key = sourceKeyOf(source)
    if (key !== undefined) putFirst(byKey, key, featureId)
  }

  const titles = new Map<string, ReadonlyMap<string, string>>()
  const titlesIn = (step: string) => {
    const ids = groups.flatMap(group => (group.step === step ? group.featureIds : []))
    return shapeTitles(shapes, sources, ids, modelNames, titlesOnCourse?.(step))
  }
  return {
    groupOf,
    byUnit,
    byKey,
    byWater,
    titlesOf(step) {
      const ofStep = titles.get(step) ?? titlesIn(step)
      titles.set(step, ofStep)
      return ofStep
    },
  }
}

function putFirst<Value>(map: Map<string, Value>, key: string, value: Value) {
  if (!map.has(key)) map.set(key, value)
}
