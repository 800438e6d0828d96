/** Plain lists of records that clients create, change and delete. */

import { notFound, Refusal } from './refusal'
import type { Routes } from './routing'
import type { State } from './state'
import type { Row } from './world/row'

type ListOf = (state: State) => Row[]

export function findRow<R extends Row>(rows: R[], id: string | undefined, kind: string): R {
  const row = rows.find(one => one.id === id)
  if (!row) throw notFound(kind)
  return row
}

/** Players may have entered what is published, and play it as it was built then. */
export function findDraft<R extends Row & { status: string }>(
  rows: R[],
  id: string | undefined,
  kind: string,
): R {
  const row = findRow(rows, id, kind)
  if (row.status === 'draft') return row
  throw new Refusal(409, `${kind} is published already`, 'no_draft')
}

/** The part of a list that the query asks for. */
export function pageOf<Item>(items: Item[], query: URLSearchParams) {
  const start = Number(query.get('offset') ?? 0)
  return {
    items: items.slice(start, start + Number(query.get('limit') ?? 20)),
    total: items.length,
  }
}

/** Creating, changing and deleting rows of a list. New rows begin with the given fields. */
export function editing(path: string, kind: string, listOf: ListOf, fresh = {}): Routes {
  const change: Routes[string] = ({ state, params, body }) => {
    const row = findRow(listOf(state), params.id, kind)
    return Object.assign(row, body, { id: row.id })
  }
  return {
    [`POST ${path}`]: ({ state, body }) => {
      if (!isRecord(body)) throw new Refusal(400, 'A record is needed', 'bad_request')
      const row = { ...fresh, ...body, id: state.nextId(kind) }
      listOf(state).unshift(row)
      return row
    },
    [`PATCH ${path}/:id`]: change,
    [`PUT ${path}/:id`]: change,
    [`DELETE ${path}/:id`]: ({ state, params }) => {
      const rows = listOf(state)
      rows.splice(rows.indexOf(findRow(rows, params.id, kind)), 1)
    },
  }
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
