/** The difference between two versions of a document, for whoever has the earlier one. */
import { byId } from '../../basics/by-id'
import { isSame } from '../../basics/is-same'
import type { PointList, PreparedSources, SourceUnit } from './prepared-sources'

/** Entries that stayed the same are named by their place in the version before. */
export type SourcesUpdate = Pick<PreparedSources, 'context'> & {
  units: (SourceUnit | number)[]
  pointLists: (PointList | number)[]
}

export const noSources: PreparedSources = { version: 1, context: {}, units: [], pointLists: [] }

export function diffSources(before: PreparedSources, after: PreparedSources): SourcesUpdate {
  return {
    context: after.context,
    units: named(before.units, after.units),
    pointLists: named(before.pointLists, after.pointLists),
  }
}

function named<Entry extends { id: string }>(
  before: readonly Entry[],
  after: readonly Entry[],
): (Entry | number)[] {
  if (before === after) return after.map((_, place) => place)
  const known = byId(before)
  const places = new Map(before.map((entry, place) => [entry, place]))
  return after.map(entry => {
    const same = known.get(entry.id)
    return same && isSame(same, entry) ? places.get(same)! : entry
  })
}

export function applySourcesUpdate(
  { units, pointLists, ...before }: PreparedSources,
  update: SourcesUpdate,
): PreparedSources {
  const from =
    <Entry>(entries: readonly Entry[]) =>
    (entry: Entry | number) =>
      typeof entry === 'number' ? entries[entry]! : entry
  return {
    ...before,
    context: update.context,
    units: update.units.map(from(units)),
    pointLists: update.pointLists.map(from(pointLists)),
  }
}
