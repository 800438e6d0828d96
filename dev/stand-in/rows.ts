/** Plain lists of records that clients create, change and delete. */

import { notFound, Refusal } from './refusal'
import type { Call, Routes } from './routing'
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
  return {
    [`POST ${path}`]: ({ state, body }) => {
      const row = { ...fresh, ...checkedRecord(body), id: state.nextId(kind) }
      listOf(state).unshift(row)
      return row
    },
    [`PATCH ${path}/:id`]: ({ state, params, body }) => {
      const row = findRow(listOf(state), params.id, kind)
      return Object.assign(row, body, { id: row.id })
    },
    [`DELETE ${path}/:id`]: ({ state, params }) => {
      const rows = listOf(state)
      rows.splice(rows.indexOf(findRow(rows, params.id, kind)), 1)
    },
  }
}

/** Forms send the whole record; what it holds is theirs to check. */
export function checkedRecord(body: Call['body']) {
  if (typeof body === 'object' && body !== null && !Array.isArray(body)) return body
  throw new Refusal(400, 'A record is needed', 'bad_request')
}
