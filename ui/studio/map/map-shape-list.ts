/** The list of a step's shapes: their names, groups and origins. */
import { byId } from '../../../course/basics/by-id'
import { isPlainObject } from '../../../course/catalogs/json-value'
import type { OsmTags } from '../../../course/catalogs/osm-element'
import { setGroundSetting } from '../../../course/draft/shapes/set-ground-setting'
import { featureSourceKey } from '../../../course/draft/shapes/shape-keys'
import { compareNames, shapeGroups, shapeTitles } from '../../../course/draft/shapes/shape-names'
import { pointInRing } from '../../../course/geometry/point-in-ring'
import type { LayoutDocument, LayoutFeature } from '../../../course/layout/layout-document'
import type {
  PreparedSources,
  SourceEdit,
  SourceUnit,
} from '../../../course/sources/document/prepared-sources'
import { bridgeNameKey } from '../../../course/sources/map/bridges'
import { isPlacedObjectTags } from '../../../course/sources/map/placed-objects'
import type { ShapeListInput } from '../../editor/editor-inputs'

export function mapShapeList(
  ...given: Parameters<typeof shapeTitles>
): Required<Pick<ShapeListInput, 'ids' | 'titles' | 'groups'>> {
  const [shapes, , ids] = given
  const titles = shapeTitles(...given)
  const titleOf = (id: string) => titles.get(id) ?? ''
  return {
    ids: [...titles.keys()].sort((a, b) => compareNames(titleOf(a), titleOf(b))),
    titles,
    groups: shapeGroups(shapes, ids, shapes.layouts, titles),
  }
}

/** The outline of a penalty area cannot be edited, and stands for its water: of a stream in parts, for the one within it. */
export function shapeToSelect({ features, sources }: LayoutDocument, id: string): string {
  const { pointsId, editable = true } = sources.get(id) ?? {}
  if (editable || !pointsId) return id
  const outline = byId(features).get(id)?.points ?? []
  const waters = features.filter(other => {
    const source = sources.get(other.id)
    return source?.editable && source.pointsId === pointsId
  })
  const isWithin = ({ points }: LayoutFeature) => points.some(point => pointInRing(point, outline))
  return (waters.find(isWithin) ?? waters[0])?.id ?? id
}

/** An empty name gives the shape back the one made from its kind. */
export function renameEdits(
  shapes: LayoutDocument,
  sources: PreparedSources,
  id: string,
  name: string,
  newId: () => string,
): SourceEdit[] {
  const key = featureSourceKey(shapes, id)
  if (key === undefined) return []
  const rename = (value: string | undefined) =>
    setGroundSetting(sources, 'shape.name', value, newId, key)
  const unitIds = shapes.sources.get(id)?.unitIds ?? []
  const unit = sources.units.find(one => one.id === unitIds[0])
  const tag = unit && nameTagOf(unit)
  if (tag) return [...rename(undefined), withTag(unit, tag, name)]
  const edits = rename(name || undefined)
  if (edits.length > 0 || name) return edits
  // The course itself names the shape, and has to be contradicted.
  return sources.pointLists.some(list => list.id === key && list.title) ? rename('') : []
}

const tagsOf = ({ value }: SourceUnit) =>
  isPlainObject(value) && isPlainObject(value.tags) ? (value.tags as OsmTags) : {}

/**
 * The ids of bridges and placed objects follow from where they lie, so that only their tags keep a name
 * when they are moved.
 */
function nameTagOf(unit: SourceUnit): string | undefined {
  if (unit.slot === 'osmCtx.bridges') return bridgeNameKey
  return isPlacedObjectTags(tagsOf(unit)) ? 'name' : undefined
}

function withTag(unit: SourceUnit, key: string, text: string): SourceEdit {
  const { [key]: _, ...others } = tagsOf(unit)
  const tags = { ...others, ...(text && { [key]: text }) }
  return { op: 'unit', unitId: unit.id, value: { ...(unit.value as object), tags } }
}
