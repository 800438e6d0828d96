/**
 * What is known of a built shape by its entry in the sources: a key that lasts, the name that players gave it,
 * and how bunkers look.
 */
import type { BunkerSettings } from '../../catalogs/surfaces/bunker-styles'
import {
  type GroundSetting,
  groundSettingDefaults,
  resolveGroundSettings,
} from '../../catalogs/surfaces/ground-settings'
import { applyGroundSettingsToLooks } from '../../layout/ground-setting-looks'
import type { FeatureSource, LayoutDocument } from '../../layout/layout-document'
import type { NativeGround } from '../../layout/project-sources'
import type { PointList, PreparedSources } from '../../sources/document/prepared-sources'
import { pointListRefsOf } from '../../sources/document/source-refs'
import { groundSettingsOf } from './ground-settings-of'

/** The entry of the sources that a shape comes from, which outlives any build. */
export function sourceKeyOf(source: FeatureSource | undefined): string | undefined {
  if (!source) return undefined
  const { pointsId, unitIds, derived } = source
  if (pointsId !== null || unitIds.length > 0) return pointsId ?? unitIds[0]
  return derived && 'of' in derived ? `${derived.kind}:${derived.of}` : undefined
}

export const featureSourceKey = (
  { sources }: Pick<LayoutDocument, 'sources'>,
  featureId: string,
): string | undefined => sourceKeyOf(sources.get(featureId))

/** Names that players gave shapes, by point list. */
export function shapeNamesMap(
  settings: Iterable<GroundSetting>,
  pointLists: readonly PointList[] = [],
): Map<string, string> {
  const names = new Map<string, string>()
  const name = (id: string, text: unknown) => {
    if (typeof text === 'string' && text.trim()) names.set(id, text.trim())
  }
  for (const { id, title } of pointLists) name(id, title)
  for (const { key, shape, value } of settings)
    if (key === 'shape.name' && shape) name(shape, value)
  return names
}

const bunkerSlots = ['osmGolf.bunkers', 'osmGolf.islands.bunkers']

/** The bunker that tells how all are: the first without a style, lip or depth of its own. */
export function commonBunker(sources: PreparedSources, pointsIds: readonly string[]) {
  const own = new Set(
    groundSettingsOf(sources).flatMap(({ key, shape }) =>
      shape && key.startsWith('bunkers.') ? [shape] : [],
    ),
  )
  return pointsIds.find(id => !own.has(id)) ?? pointsIds[0]
}

export function courseBunkerLook(
  sources: PreparedSources,
  nativeGround?: NativeGround,
): Required<BunkerSettings> {
  const bunkers = bunkerSlots.flatMap(slot =>
    sources.units.filter(unit => unit.slot === slot && (unit.value ?? null) !== null),
  )
  const pointsId = commonBunker(
    sources,
    bunkers.flatMap(({ value }) => pointListRefsOf(value)[0] ?? []),
  )
  const list = applyGroundSettingsToLooks(sources).pointLists.find(({ id }) => id === pointsId)
  const view = resolveGroundSettings(groundSettingsOf(sources), groundSettingDefaults(nativeGround))
  return view.bunker(list?.look)
}
