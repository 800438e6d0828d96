/** The references inside a document: {"$pts": id}, {"$unit": id} and {"$slot": path}. */

import { addTo } from '../../basics/add-to'
import { memoizePerRecord } from '../../basics/memoize-per-record'
import type { SourceUnit } from './prepared-sources'

export type RefKey = '$pts' | '$unit' | '$slot'

/** The value of an object whose only key is the given one. */
export function refOf(value: unknown, key: RefKey): unknown {
  if (typeof value !== 'object' || value === null || !Object.hasOwn(value, key)) return undefined
  return Object.keys(value).length === 1 ? (value as Record<string, unknown>)[key] : undefined
}

function textRefOf(value: unknown, key: RefKey): string | null {
  const id = refOf(value, key)
  return typeof id === 'string' && !Array.isArray(value) ? id : null
}

export const pointsIdOf = (value: unknown) => textRefOf(value, '$pts')

/** The unit that a unit's value stands for, when it is such a reference. */
export const unitAliasOf = (value: unknown) => textRefOf(value, '$unit')

export const slotRefOf = (value: unknown) => textRefOf(value, '$slot')

export function collectPointListRefs(value: unknown, into = new Set<string>()): Set<string> {
  return collectRefs(value, pointsIdOf, into)
}

const refsInRecord = memoizePerRecord((value: object) => [...collectPointListRefs(value)])

/** The same for a unit's value. Documents never change, so that each value is searched once. */
export const pointListRefsOf = (value: unknown): readonly string[] =>
  typeof value === 'object' && value !== null ? refsInRecord(value) : []

/** For each point list the units that refer to it, in their order. */
export const pointListUsers = memoizePerRecord((units: readonly SourceUnit[]) => {
  const users = new Map<string, string[]>()
  for (const { id, value } of units) {
    for (const list of pointListRefsOf(value)) {
      addTo(users, list, id)
    }
  }
  return users as ReadonlyMap<string, string[]>
})

export function collectUnitRefs(value: unknown, into = new Set<string>()): Set<string> {
  return collectRefs(value, unitAliasOf, into)
}

function collectRefs(
  value: unknown,
  idOf: (value: unknown) => string | null,
  into: Set<string>,
): Set<string> {
  if (typeof value !== 'object' || value === null) return into
  const id = idOf(value)
  if (id !== null) into.add(id)
  else for (const member of Object.values(value)) collectRefs(member, idOf, into)
  return into
}
