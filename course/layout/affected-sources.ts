/**
 * Which entries of a course's sources have to be built again after an edit: those that changed,
 * and all whose shapes follow from them.
 */

import { byId } from '../basics/by-id'
import { memoizePerRecord } from '../basics/memoize-per-record'
import { isPlainObject } from '../catalogs/json-value'
import type { SourceSlot } from '../catalogs/surfaces/source-slots'
import type { PointList, PreparedSources, SourceUnit } from '../sources/document/prepared-sources'
import { pointListRefsOf, pointListUsers, unitAliasOf } from '../sources/document/source-refs'
import { drawnTogether, isPowerPart } from './drawn-together'
import { canShareEdges, neighboursOf } from './edges-around'

/** Any change in one of these is a change of them all. */
const wholeRebuildSlots: ReadonlySet<string> = new Set([
  'groundBands',
  'treeGroundBands',
  'parkingTiers',
  'osmGolf.courseBoundary',
] satisfies SourceSlot[])

const groundSlots: readonly SourceSlot[] = [
  'groundBands',
  'treeGroundBands',
  'osmCtx.landcoverRings',
]

/** The shapes that a group of course-wide settings is about. */
const slotsOfSettings: ReadonlyMap<string, readonly SourceSlot[]> = new Map([
  ['collars', ['osmGolf.greens']],
  ['semiRoughs', ['osmGolf.fairways']],
  ['bunkers', ['osmGolf.bunkers']],
  ['paths', ['osmCtx.roadLines', 'osmGolf.pathLines']],
  ['desert', groundSlots],
  ['ground', groundSlots],
])

type Following = { of: readonly SourceSlot[]; follow: readonly SourceSlot[] }

/** Shapes that depend on others than their own source, in the order in which they do. */
const followers: readonly Following[] = [
  // They face the greens and the lines of the holes.
  { of: ['osmGolf.greens', 'osmGolf.holes'], follow: ['osmGolf.bunkers'] },
  // They say whether a hole lies in them.
  { of: ['osmGolf.holes'], follow: ['osmGolf.otherBoundaries'] },
  { of: ['osmCtx.waterIslandRings'], follow: ['osmCtx.waterRings', 'osmCtx.waterIslandRings'] },
  // Lines are cut where something crosses them.
  { of: ['osmCtx.waterRings'], follow: ['osmCtx.waterwayLines'] },
  { of: ['osmCtx.bridges'], follow: ['osmCtx.roadLines'] },
  // An island under another surface is not drawn.
  {
    of: ['osmGolf.tees', 'osmGolf.greens', 'osmGolf.bunkers', 'osmGolf.fringes'],
    follow: [
      'osmGolf.islands.fairways',
      'osmGolf.islands.tees',
      'osmGolf.islands.bunkers',
      'osmGolf.islands.fringes',
      'osmGolf.islands.greens',
    ],
  },
]

export type AffectedSources = {
  units: ReadonlySet<string>
  lists: ReadonlySet<string>
  /** Slots that are built again as a whole, with the layers made from them. */
  slots: ReadonlySet<string>
  /** Units that are gone. */
  removed: ReadonlySet<string>
  /** The wires between power towers come from no single unit. */
  hasNewWires: boolean
}

type UnitIndex = {
  /** The units that name a point list as what they are derived from. */
  derivedFrom: ReadonlyMap<string, string[]>
  /** Each unit that stands for another, with that one. */
  aliases: readonly (readonly [string, string])[]
}

/** Documents share their units as long as only points move. */
const unitIndexOf = memoizePerRecord((units: readonly SourceUnit[]): UnitIndex => {
  const derivedFrom = new Map<string, string[]>()
  const aliases: [string, string][] = []
  for (const unit of units) {
    const of = unitDerivedFrom(unit)
    if (of !== undefined) derivedFrom.set(of, [...(derivedFrom.get(of) ?? []), unit.id])
    const alias = unitAliasOf(unit.value)
    if (alias !== null) aliases.push([unit.id, alias])
  }
  return { derivedFrom, aliases }
})

function changedListsOf(before: PreparedSources, after: PreparedSources): PointList[] {
  // Most stand where they stood.
  const others = after.pointLists.filter((list, place) => list !== before.pointLists[place])
  return others.filter(list => byId(before.pointLists).get(list.id) !== list)
}

const unitDerivedFrom = ({ value }: SourceUnit): string | undefined =>
  isPlainObject(value) && typeof value.of === 'string' ? value.of : undefined

/** Works out what the first edit of a document would otherwise wait for. */
export function warmAffectedSources(sources: PreparedSources): void {
  const [first, ...others] = sources.pointLists
  if (first) affectedSources(sources, { ...sources, pointLists: [{ ...first }, ...others] })
}

/** Nothing when the two documents draw the same. */
export function affectedSources(
  before: PreparedSources,
  after: PreparedSources,
): AffectedSources | undefined {
  const unitsBefore = byId(before.units)
  const unitsAfter = byId(after.units)
  const { derivedFrom, aliases } = unitIndexOf(after.units)
  const isSame = before.units === after.units
  const changedUnits = isSame ? [] : after.units.filter(unit => unitsBefore.get(unit.id) !== unit)
  const removedUnits = isSame ? [] : before.units.filter(({ id }) => !unitsAfter.has(id))
  const changedLists = changedListsOf(before, after)
  if (changedUnits.length + removedUnits.length + changedLists.length === 0) return undefined

  const usersBefore = pointListUsers(before.units)
  const usersAfter = pointListUsers(after.units)
  const units = new Set<string>()
  const lists = new Set<string>()
  const slots = new Set<string>()
  const changedSlots = new Set<string>()

  const touchSlot = (slot: string) => {
    changedSlots.add(slot)
    if (wholeRebuildSlots.has(slot)) slots.add(slot)
  }
  const touchList = (id: string) => {
    lists.add(id)
    for (const unitId of [...(usersBefore.get(id) ?? []), ...(usersAfter.get(id) ?? [])]) {
      units.add(unitId)
      const slot = (unitsAfter.get(unitId) ?? unitsBefore.get(unitId))?.slot
      if (slot) touchSlot(slot)
    }
    for (const unitId of derivedFrom.get(id) ?? []) units.add(unitId)
  }
  const addSlot = (slot: string) => {
    for (const unit of after.units) if (unit.slot === slot) units.add(unit.id)
  }
  const touchSetting = (value: unknown) => {
    if (!isPlainObject(value) || typeof value.key !== 'string') return
    const { key, shape } = value
    if (key === 'parkingTiers.stored') slots.add('parkingTiers')
    const group = slotsOfSettings.get(key.slice(0, key.indexOf('.')))
    if (typeof shape === 'string') {
      if (group || key === 'boundary.mode') touchList(shape)
      return
    }
    for (const slot of group ?? []) {
      if (wholeRebuildSlots.has(slot)) slots.add(slot)
      else addSlot(slot)
    }
  }

  for (const unit of changedUnits) {
    const { id, slot, value } = unit
    if (slot === 'groundSettings') {
      touchSetting(value)
      touchSetting(unitsBefore.get(id)?.value)
      continue
    }
    touchSlot(slot)
    units.add(id)
    const of = unitDerivedFrom(unit)
    if (of !== undefined) lists.add(of)
  }
  for (const unit of removedUnits) {
    if (unit.slot === 'groundSettings') {
      touchSetting(unit.value)
      continue
    }
    touchSlot(unit.slot)
    for (const id of pointListRefsOf(unit.value)) lists.add(id)
    const of = unitDerivedFrom(unit)
    if (of !== undefined) touchList(of)
  }
  for (const { id } of changedLists) touchList(id)
  const listsBefore = byId(before.pointLists)
  const moved = new Map<string, PointList | undefined>(changedLists.map(list => [list.id, list]))
  const left = removedUnits.flatMap(({ value }) => pointListRefsOf(value))
  if (left.length > 0) {
    const listsAfter = byId(after.pointLists)
    for (const id of left) if (!listsAfter.has(id)) moved.set(id, undefined)
  }
  const touchNeighbours = (was: PointList | undefined, now: PointList | undefined) => {
    // Thousands of houses may move at once.
    if (!canShareEdges(before, was) && !canShareEdges(after, now)) return
    for (const neighbour of neighboursOf(after, was, now)) touchList(neighbour.id)
  }
  for (const [id, now] of moved) touchNeighbours(listsBefore.get(id), now)
  // A shape of another kind may share no edges, though its outline is the same.
  for (const id of left) if (!moved.has(id)) touchNeighbours(listsBefore.get(id), undefined)

  for (const { of, follow } of followers) {
    if (!of.some(slot => changedSlots.has(slot))) continue
    for (const slot of follow) {
      changedSlots.add(slot)
      addSlot(slot)
    }
  }
  const unitsOf = (index: ReadonlyMap<string, SourceUnit>) =>
    [...units, ...removedUnits.map(({ id }) => id)].flatMap(id => index.get(id) ?? [])
  const together = drawnTogether(before, after, unitsOf(unitsBefore), unitsOf(unitsAfter))
  for (const { id, slot } of together) {
    units.add(id)
    if (wholeRebuildSlots.has(slot)) slots.add(slot)
  }

  slots.forEach(addSlot)
  for (const [id, alias] of aliases) {
    if (!units.has(id) && !units.has(alias)) continue
    units.add(id)
    units.add(alias)
  }
  for (const id of units)
    for (const list of pointListRefsOf(unitsAfter.get(id)?.value)) lists.add(list)
  return {
    units,
    lists,
    slots,
    removed: new Set(removedUnits.map(({ id }) => id)),
    hasNewWires: removedUnits.some(isPowerPart) || together.some(isPowerPart),
  }
}
