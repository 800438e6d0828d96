/** Plain lists of records that clients create, change and delete. */
import { notFound, Refusal, type Routes } from './routing'
import type { Row, State } from './state'

type ListOf = (state: State) => Row[]

export function findRow(rows: Row[], id: string | undefined, kind: string): Row {
  const row = rows.find(one => one.id === id)
  if (!row) throw notFound(kind)
  return row
}

export function editing(path: string, kind: string, listOf: ListOf): Routes {
  return {
    [`POST ${path}`]: ({ state, body }) => {
      if (!isRecord(body)) throw new Refusal(400, 'A record is needed', 'bad_request')
      const row = { ...body, id: state.nextId(kind) }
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

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
