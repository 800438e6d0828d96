/**
 * Remembers on this machine what the towns and clubs were called that players chose: a saved draft
 * holds only their ids.
 */

import { isPlainObject, parseJson } from '../../course/catalogs/json-value'
import type { CardDraft, CardDrafts } from '../../course/draft/card/card-rows'
import { keepText, keptText } from '../frame/kept-text'

const key = 'teskgolf.draftValueNames'
const mostNames = 200

type Cell = Pick<CardDraft, 'value' | 'label' | 'fromLabel'>

function readNames(): Map<string, string> {
  const stored = parseJson(keptText(key))
  return new Map(
    Object.entries(isPlainObject(stored) ? stored : {}).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    ),
  )
}

export function rememberValueNames({ value, label, fromLabel }: Cell, from: unknown) {
  const names = readNames()
  for (const [id, name] of [
    [from, fromLabel],
    [value, label],
  ]) {
    if (typeof id !== 'string' || typeof name !== 'string' || !id || !name) continue
    names.delete(id)
    names.set(id, name)
  }
  keepText(key, JSON.stringify(Object.fromEntries([...names].slice(-mostNames))))
}

/** Cells that were read from the server, with the names that are known here. */
export function withValueNames(editedCells: CardDrafts): CardDrafts {
  const names = readNames()
  const nameOf = (value: unknown) => (typeof value === 'string' ? names.get(value) : undefined)
  return new Map(
    [...editedCells].map(([cell, draft]) => {
      if (!/^(?:cityId|clubId|parentCourseId)$/.test(draft.field)) return [cell, draft]
      const [label, fromLabel] = [nameOf(draft.value), nameOf(draft.from)]
      return [cell, { ...draft, ...(label && { label }), ...(fromLabel && { fromLabel }) }]
    }),
  )
}
