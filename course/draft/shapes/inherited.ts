/** What a copy, or a part of a shape, takes over from the shapes that it was made of. */
import { byId } from '../../basics/by-id'
import { isPlainObject } from '../../catalogs/json-value'
import { carryNodeValues } from '../../layout/lines/node-widths'
import type { LayoutDocument, LayoutFeature } from '../../layout/records'
import type { PreparedSources } from '../../sources/document/document'
import { ownName, ownSettings } from './own-settings'
import { featureSourceKey } from './shape-keys'

/** For the new shapes of one gesture; `isThere` tells which of the others stay. */
export function inheritance(
  layout: LayoutDocument,
  sources: PreparedSources,
  isThere: (featureId: string) => boolean,
) {
  const shapes = byId(layout.features)
  /** Only one shape gets each. */
  const givenNames = new Set<string>()

  return {
    /** What a player set at the nodes of a stream. */
    widths({ madeOf: [first = ''] = [] }: LayoutFeature) {
      const { pointsId, unitIds } = layout.sources.get(first) ?? {}
      const value = byId(sources.units).get(unitIds?.[0] ?? '')?.value
      const list = byId(sources.pointLists).get(pointsId ?? '')
      if (!list || !isPlainObject(value) || !Array.isArray(value.widthsM)) return {}
      const widthsM = carryNodeValues(list.points, shapes.get(first)!.points, value.widthsM)
      return widthsM ? { widthsM } : {}
    },

    /**
     * What was set for a shape also holds for those made of it, and its name does once it is gone. Of
     * several shapes, the first that has any hands them on.
     */
    settings({ id, madeOf = [id], surface, outOfBoundsMode, osmTags, pathType }: LayoutFeature) {
      const alike = madeOf.flatMap(from => {
        const key = featureSourceKey(layout, from)
        return key !== undefined && shapes.get(from)?.surface === surface ? [{ from, key }] : []
      })
      const settings = alike.map(({ key }) => ownSettings(sources, key))
      const values = new Map(settings.find(({ size }) => size > 0))
      if (outOfBoundsMode === 'inner') values.set('boundary.mode', 'inner')
      // A drawn path is built of what most are.
      if (alike.length > 0 && osmTags?.surface && pathType) values.set('paths.surface', pathType)
      for (const { from, key } of alike) {
        const isNameFree = from === id || !isThere(from)
        const name = isNameFree && !givenNames.has(key) && ownName(layout, sources, from)
        if (!name) continue
        givenNames.add(key)
        values.set('shape.name', name)
        break
      }
      return values
    },
  }
}
