/** Sorts the shapes of a course into the groups that the guide's steps list. */
import { type LayerKind, layerKindMatches } from '../../catalogs/surfaces/layer-kinds'
import type { LayoutDocument, LayoutFeature } from '../../layout/layout-document'
import { type GuideStep, stepLayerKinds } from './studio-steps'

export type StepGroup = {
  id: string
  /** The guide step it belongs to. */
  step: string
  label: string
  featureIds: string[]
  /** The layer kind. */
  layer: string
}

type Entry = { group: StepGroup; kind: LayerKind }

export function buildStepGroups(
  steps: readonly GuideStep[],
  { features, sources }: Pick<LayoutDocument, 'features' | 'sources'>,
): StepGroup[] {
  const entries = steps.map(entriesOfStep)
  const groupOf = groupFinder(entries.flatMap(matchingOrder))
  const surfaces = new Map<string, string>()
  for (const { id, surface } of features) {
    surfaces.set(id, surface)
    groupOf(surface, sources.get(id)?.role)?.featureIds.push(id)
  }
  return entries.flatMap(ofStep => {
    const groups = ofStep.map(({ group }) => group)
    const rough = groups.find(({ layer }) => layer === 'rough')
    return groups.flatMap(group =>
      group.layer === 'native' ? splitNativeGround(group, rough, surfaces) : group,
    )
  })
}

function entriesOfStep(step: GuideStep): Entry[] {
  const kinds = stepLayerKinds(step)
  const hasSeveral = kinds.filter(({ band }) => !band).length > 1
  return kinds.map((kind, index) => ({
    kind,
    group: {
      id: index === 0 ? step.id : `${step.id}:${kind.id}`,
      step: step.id,
      label: index > 0 || hasSeveral ? kind.label : step.label,
      featureIds: [],
      layer: kind.id,
    },
  }))
}

/** Bands grow along the surfaces named before them, and have to be found first. */
const matchingOrder = (entries: Entry[]): Entry[] =>
  entries.flatMap((entry, index) =>
    entry.kind.band ? [] : [...entries.slice(index + 1).filter(({ kind }) => kind.band), entry],
  )

function groupFinder(entries: readonly Entry[]) {
  const known = new Map<string, StepGroup | undefined>()
  const find = (surface: string, role: string | undefined) => {
    const lists = ({ kind }: Entry) => kind.surfaces.includes(surface)
    return (
      entries.find(({ kind }) => layerKindMatches(kind, surface, role)) ??
      entries.find(entry => !entry.kind.band && lists(entry)) ??
      entries.find(lists)
    )?.group
  }
  return (surface: string, role: string | undefined) => {
    const key = `${surface} ${role ?? ''}`
    if (!known.has(key)) known.set(key, find(surface, role))
    return known.get(key)
  }
}

/** Deep rough and desert are listed apart, and rough goes with the other rough. */
function splitNativeGround(
  group: StepGroup,
  rough: StepGroup | undefined,
  surfaces: ReadonlyMap<string, LayoutFeature['surface']>,
): StepGroup[] {
  const isOf = (surface: string) => (id: string) => surfaces.get(id) === surface
  const desert = group.featureIds.filter(isOf('desert'))
  const others = group.featureIds.filter(id => !isOf('desert')(id))
  const moved = rough ? others.filter(isOf('rough')) : []
  rough?.featureIds.push(...moved)
  const deepRough = moved.length > 0 ? others.filter(id => !isOf('rough')(id)) : others
  const part = (id: string, label: string, featureIds: string[]) => ({
    ...group,
    id: `${group.id}:${id}`,
    label,
    featureIds,
  })
  return [
    ...(deepRough.length > 0 || desert.length === 0
      ? [part('deep_rough', 'Deep rough', deepRough)]
      : []),
    ...(desert.length > 0 ? [part('desert', 'Desert', desert)] : []),
  ]
}
