/** Brings together what one player changed in two windows, or on two machines. */

import { memoizePerRecord } from '../../basics/memoize-per-record'
import { cyrb128 } from '../../sources/document/stable-ids'
import { canonicalJson } from '../changes/canonical-json'
import { changeKey, isMapBatchChange } from '../changes/change-keys'
import type { DraftChange } from '../changes/draft-change'
import type { DraftList } from '../content/draft-lists'
import { joinedChange } from './joined-change'
import { addedElementKeys, underOwnName } from './new-element-names'

export type DraftLists = readonly DraftList[]

/** The same for the same change: a server gives the members of a record in an order of its own. */
export const canonicalTextOf = memoizePerRecord((change: DraftChange) => canonicalJson(change))

export const sameLists = (a: DraftLists, b: DraftLists): boolean =>
  a === b ||
  (a.length === b.length &&
    a.every((list, index) => {
      const other = b[index]!
      return (
        list === other ||
        (list.length === other.length &&
          list.every(
            (change, at) =>
              change === other[at] || canonicalTextOf(change) === canonicalTextOf(other[at]!),
          ))
      )
    }))

/** What a change is about: only changes of one thing depend on their order. */
function thingOf(change: DraftChange): string {
  switch (change.op) {
    case 'points':
      return change.pointsId
    case 'unit':
    case 'add':
    case 'remove':
      return change.unitId
    case 'tree':
    case 'rock':
      return 'id' in change.edit ? change.edit.id : canonicalTextOf(change)
    case 'water':
      return `${change.waterId} ${change.field}`
    case 'waterStretch':
      return `${change.waterId} ${change.at.join()} ${change.side}`
    case 'groundBlock':
      return `block ${change.row} ${change.col}`
    default:
      return overwriteKeyOf(change) ?? change.op
  }
}

/**
 * A mark for each change, list by list. Two marks are equal if the changes are, and also the earlier changes
 * of the same thing: setting a value to A, to B and to A again gives three different marks.
 */
export function marksOf(lists: DraftLists): string[][] {
  const marks = new Map<string, string>()
  return lists.map(list =>
    list.map(change => {
      const thing = thingOf(change)
      const mark = cyrb128(`${marks.get(thing) ?? thing} ${canonicalTextOf(change)}`).join(' ')
      marks.set(thing, mark)
      return mark
    }),
  )
}

/** A cell or a field has one value, whereas a shape is edited again and again. */
export function overwriteKeyOf(change: DraftChange): string | null {
  if (isMapBatchChange(change)) return null
  switch (change.op) {
    case 'addTee':
      return `addTee:${change.name.trim().toLowerCase()}`
    case 'addYardages':
      return `addYardages:${change.teeId}`
    case 'addHoles':
    case 'addClub':
    case 'mergeListings':
      return change.op
    default:
      return changeKey(change)
  }
}

/**
 * Applies to `theirs` what was added to `mine` and removed from it since both were `base`. `since` are the
 * states that `mine` had in between; `theirs` may already hold any of them.
 */
export function mergeDraftLists(
  base: DraftLists,
  mine: DraftLists,
  theirs: DraftLists,
  since: readonly DraftLists[] = [],
) {
  const [myMarks, theirMarks] = [marksOf(mine), marksOf(theirs)]
  const [now, others] = [new Set(myMarks.flat()), new Set(theirMarks.flat())]
  const earlier = [base, ...since]
  const before = earlier.map(lists => new Set(marksOf(lists).flat()))
  const isNew = (mark: string) => !others.has(mark) && !before.every(marks => marks.has(mark))
  const isTakenOut = (mark: string) => !now.has(mark) && before.some(marks => marks.has(mark))
  const left = theirs.map((list, index) =>
    list.filter((_, at) => !isTakenOut(theirMarks[index]![at]!)),
  )
  const [theirPlaces, places] = [placesIn(left), earlier.map(placesIn)]
  // An element that both have changed is one still.
  const names = addedElementKeys(left, base)
  const added = mine.map((list, index) =>
    list
      .filter((_, at) => isNew(myMarks[index]![at]!))
      .map(change => {
        const place = overwriteKeyOf(change)
        const were = places.map(changes => changes.get(place))
        return underOwnName(joinedChange(change, theirPlaces.get(place), were), names)
      }),
  )
  const replaced = new Set(added.flat().map(overwriteKeyOf))
  replaced.delete(null)
  const kept = left.map(list => list.filter(change => !replaced.has(overwriteKeyOf(change))))
  return [...kept, ...added].filter(list => list.length > 0)
}

const placesIn = (lists: DraftLists) =>
  new Map(lists.flat().map(change => [overwriteKeyOf(change), change]))

export function haveThingsInCommon(some: DraftLists, others: DraftLists): boolean {
  const things = new Set(some.flat().map(thingOf))
  return others.flat().some(change => things.has(thingOf(change)))
}

/** Whether nothing was taken back since: a new value in the same place is only a further change. */
export function holdsAll(now: DraftLists, earlier: DraftLists): boolean {
  const marks = new Set(marksOf(now).flat())
  const places = new Set(now.flat().map(overwriteKeyOf))
  places.delete(null)
  const earlierMarks = marksOf(earlier)
  return earlier.every((list, index) =>
    list.every(
      (change, at) => marks.has(earlierMarks[index]![at]!) || places.has(overwriteKeyOf(change)),
    ),
  )
}
