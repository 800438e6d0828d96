/** Which shapes the map shows: by their layer, one by one, and by groups. */
import type { LayoutFeature, LayoutLayer } from '../../course/layout/layout-document'
import {
  defaultVisibilityGroups,
  type VisibilityGroupId,
  visibilityGroupOf,
  visibilityGroupsPresent,
} from './canvas/visibility-groups'
import type { EditorBodyInputs, StepGroup } from './editor-inputs'
import type { EditorDocument } from './editor-state'
import { perRecord } from './per-record'

export interface ShapeVisibility {
  surfaceGroups: ReadonlySet<VisibilityGroupId>
  /** By step; takes the place of the surface groups when the host gives steps. */
  steps: ReadonlySet<string>
  /** Hidden one by one. */
  hidden: ReadonlySet<string>
  /** Of every shape, when there are steps. */
  opacity: number
}

export function initialVisibility({
  drawSurface,
  document,
  stepGroups = [],
}: Pick<EditorBodyInputs, 'drawSurface' | 'document' | 'stepGroups'>): ShapeVisibility {
  const visibleLayers = new Set(document?.layers.filter(layer => layer.visible).map(({ id }) => id))
  const shapes = document?.features.filter(({ layerId }) => visibleLayers.has(layerId)) ?? []
  return {
    surfaceGroups: new Set([
      ...defaultVisibilityGroups,
      ...(drawSurface ? [visibilityGroupOf(drawSurface)] : []),
      ...surfaceGroupsOf(shapes),
    ]),
    steps: new Set(stepGroups.filter(({ shown }) => shown).map(({ id }) => id)),
    hidden: new Set(),
    opacity: 0.75,
  }
}

export const surfaceGroupsOf = (shapes: readonly LayoutFeature[]) =>
  visibilityGroupsPresent(new Set(shapes.map(({ surface }) => surface)))

/** Groups that a new document brings are shown; what a person hid before stays hidden. */
export function showNewGroups(
  visibility: ShapeVisibility,
  before: EditorDocument | undefined,
  after: EditorDocument | undefined,
): ShapeVisibility {
  const known = new Set(surfaceGroupsOf(before?.features ?? []))
  const fresh = surfaceGroupsOf(after?.features ?? []).filter(group => !known.has(group))
  const surfaceGroups = withAll(visibility.surfaceGroups, fresh)
  return surfaceGroups === visibility.surfaceGroups ? visibility : { ...visibility, surfaceGroups }
}

/** Steps never seen before are shown if they say so. */
export function showNewSteps(
  visibility: ShapeVisibility,
  seen: ReadonlySet<string>,
  groups: readonly StepGroup[],
): ShapeVisibility {
  const fresh = groups.filter(({ id, shown }) => shown && !seen.has(id)).map(({ id }) => id)
  const steps = withAll(visibility.steps, fresh)
  return steps === visibility.steps ? visibility : { ...visibility, steps }
}

/** Whoever has hidden the greens and draws or looks for one must see that one. The ids may be groups', too. */
export function showAgain(
  visibility: ShapeVisibility,
  ids: readonly string[],
  groups: readonly StepGroup[] = [],
): ShapeVisibility {
  const wanted = new Set(ids)
  const isWanted = (id: string) => wanted.has(id)
  const theirs = groups.filter(({ id, featureIds }) => isWanted(id) || featureIds.some(isWanted))
  const shown = theirs.map(({ id }) => id)
  const steps = withAll(visibility.steps, shown)
  const hidden = [...visibility.hidden].filter(id => !isWanted(id))
  const isShown = steps === visibility.steps && hidden.length === visibility.hidden.size
  return isShown ? visibility : { ...visibility, hidden: new Set(hidden), steps }
}

function withAll<T>(set: ReadonlySet<T>, added: readonly T[]): ReadonlySet<T> {
  return added.every(entry => set.has(entry)) ? set : new Set([...set, ...added])
}

const idsOfDocument = perRecord(
  ({ features }: EditorDocument) => new Set(features.map(({ id }) => id)),
)

type Shown = {
  layers: readonly LayoutLayer[]
  features: readonly LayoutFeature[]
  visibility: ShapeVisibility
  stepGroups: readonly StepGroup[] | undefined
  /** The host's, which the steps were made for. */
  document: EditorDocument | undefined
}

/** In paint order. */
function listShown(input: Shown): LayoutFeature[] {
  const { layers, features, visibility, stepGroups, document } = input
  const { hidden, steps, surfaceGroups } = visibility
  const inSteps =
    stepGroups &&
    new Set(stepGroups.filter(({ id }) => steps.has(id)).flatMap(({ featureIds }) => featureIds))
  // A shape just drawn is in no step until the host has taken it up; it must not vanish meanwhile.
  const known = document && idsOfDocument(document)
  const isInStep = (id: string) => inSteps!.has(id) || (known ? !known.has(id) : false)
  const byId = new Map(features.map(shape => [shape.id, shape]))
  const shown: LayoutFeature[] = []
  for (const layer of layers) {
    if (!layer.visible) continue
    for (const id of layer.featureIds) {
      const shape = byId.get(id)
      if (!shape?.visible || hidden.has(id)) continue
      const passes = inSteps ? isInStep(id) : surfaceGroups.has(visibilityGroupOf(shape.surface))
      if (passes) shown.push(shape)
    }
  }
  return shown
}

type Remembered = { input: Shown; list: LayoutFeature[] }

/** A function that works the list out anew only when something it depends on is another object. */
export function rememberShown(): (input: Shown) => LayoutFeature[] {
  let last: Remembered | undefined
  return input => {
    const differing = (Object.keys(input) as (keyof Shown)[]).filter(
      key => input[key] !== last?.input[key],
    )
    if (last && differing.length === 0) return last.list
    const isEdit = last && differing.every(key => key === 'features')
    const list = (isEdit && withEdits(last!, input.features)) || listShown(input)
    last = { input, list }
    return list
  }
}

/** Every step of a drag gives some shapes new records, which changes nothing about the rest. */
function withEdits(
  { input: { features: before }, list }: Remembered,
  after: readonly LayoutFeature[],
): LayoutFeature[] | undefined {
  if (before.length !== after.length) return undefined
  const edited = new Map<LayoutFeature, LayoutFeature>()
  for (let index = 0; index < after.length; index++) {
    const [old, shape] = [before[index]!, after[index]!]
    if (old === shape) continue
    const isAsShown =
      old.id === shape.id && old.visible === shape.visible && old.surface === shape.surface
    if (!isAsShown) return undefined
    edited.set(old, shape)
  }
  return list.map(shape => edited.get(shape) ?? shape)
}
