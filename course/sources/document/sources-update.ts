/** The difference between two versions of a document, for whoever has the earlier one. */
import type { PointList, PreparedSources, SourceUnit } from './document'

/** Entries that stayed the same record are named by their place in the version before. */
export type SourcesUpdate = Pick<PreparedSources, 'context'> & {
  units: (SourceUnit | number)[]
  pointLists: (PointList | number)[]
}

export function sourcesUpdate(before: PreparedSources, after: PreparedSources): SourcesUpdate {
  return {
    context: after.context,
    units: named(before.units, after.units),
    pointLists: named(before.pointLists, after.pointLists),
  }
}

function named<Entry>(before: readonly Entry[], after: readonly Entry[]): (Entry | number)[] {
  const places = new Map(before.map((entry, place) => [entry, place]))
  return after.map(entry => places.get(entry) ?? entry)
}

export function updatedSources(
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
