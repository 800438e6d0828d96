/** Edits of the settings that say how a course's ground is built, for one panel's action at a time. */

import { memoizeLatest } from '../../../course/basics/memoize-latest'
import {
  type GroundLook,
  type GroundSetting,
  groundSettingColumns,
} from '../../../course/catalogs/surfaces/ground-settings'
import { setGroundSetting } from '../../../course/draft/shapes/set-ground-setting'
import { applyGroundSettingsToLooks } from '../../../course/layout/ground-setting-looks'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import type { PreparedSources, SourceEdit } from '../../../course/sources/document/prepared-sources'
import type { CourseMapEditor } from '../map/course-map-editor'

export const newId = () => crypto.randomUUID()

const looksByList = ({ pointLists }: PreparedSources): ReadonlyMap<string, GroundLook> =>
  new Map(pointLists.flatMap(({ id, look }) => (look ? [[id, look] as const] : [])))

/** By point list, what is set on each shape, with the settings laid over. */
export const effectiveLooks = memoizeLatest((sources: PreparedSources) =>
  looksByList(applyGroundSettingsToLooks(sources)),
)
const ownLooks = memoizeLatest(looksByList)

const columnOf = (key: string) => groundSettingColumns.get(key)!.column

export function setForShapes(
  sources: PreparedSources,
  key: string,
  value: GroundSetting['value'],
  shapes: readonly string[],
): SourceEdit[] {
  return shapes.flatMap(shape => setGroundSetting(sources, key, value, newId, shape))
}

/** A shape that brings a value of its own needs a setting that says "none". */
export function clearForShapes(
  sources: PreparedSources,
  keys: readonly string[],
  shapes: readonly string[],
): SourceEdit[] {
  const own = ownLooks(sources)
  return keys.flatMap(key =>
    shapes.flatMap(shape => {
      const isOwn = own.get(shape)?.[columnOf(key)] !== undefined
      return setGroundSetting(sources, key, isOwn ? null : undefined, newId, shape)
    }),
  )
}

export function clearForCourse(
  sources: PreparedSources,
  key: string,
  shapes: readonly string[],
): SourceEdit[] {
  const taken = setGroundSetting(sources, key, undefined, newId)
  if (taken.length > 0) return taken
  const own = ownLooks(sources)
  const isOwn = shapes.some(shape => own.get(shape)?.[columnOf(key)] !== undefined)
  return isOwn ? setGroundSetting(sources, key, null, newId) : []
}

/** The point lists of those features, each once. */
export function pointListsOf(
  { features, sources }: LayoutDocument,
  isWanted: (feature: LayoutDocument['features'][number]) => boolean,
): string[] {
  const lists = features.filter(isWanted).map(({ id }) => sources.get(id)?.pointsId)
  return [...new Set(lists.filter(id => typeof id === 'string'))]
}

/** One step to undo, made from the newest sources. */
export function applyEdits(
  { latest, sources, apply }: CourseMapEditor,
  edits: (sources: PreparedSources) => SourceEdit[],
) {
  const now = latest().sources ?? sources
  if (now) apply(edits(now))
}
