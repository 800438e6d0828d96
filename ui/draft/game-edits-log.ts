/** Keeps, for each course, the log of game edits that were taken into its draft. */

import { parseJson } from '../../course/catalogs/json-value'
import type { GameEditsTakenRecord } from '../../course/draft/content/game-edits-taken'
import { keptText } from '../frame/kept-text'
import { currentPlayerId } from '../frame/password-needed'

const mostRecords = 500
const mostCharacters = 2_000_000

type Log = Map<number, GameEditsTakenRecord>

const keyOf = (courseId: string) => `teskgolf.gameEditsTaken.${courseId.toLowerCase()}`

/** Without those of other players: their games on this machine count from 1, too. */
export function readGameEditsTaken(courseId: string): Log {
  const current = currentPlayerId()
  return new Map(
    [...readLog(courseId)].filter(([, { player = current }]) => !current || player === current),
  )
}

function readLog(courseId: string): Log {
  const stored = parseJson(keptText(keyOf(courseId)))
  const records: (GameEditsTakenRecord | null)[] = Array.isArray(stored) ? stored : []
  return new Map(
    records.filter(record => typeof record?.seq === 'number').map(record => [record!.seq, record!]),
  )
}

export function writeGameEditsTaken(
  courseId: string,
  log: ReadonlyMap<number, GameEditsTakenRecord>,
) {
  let records = [...log.values()].sort((a, b) => a.seq - b.seq).slice(-mostRecords)
  let text = JSON.stringify(records)
  while (text.length > mostCharacters && records.length > 1) {
    records = records.slice(Math.ceil(records.length / 4))
    text = JSON.stringify(records)
  }
  const key = keyOf(courseId)
  const store = () =>
    records.length > 0 ? localStorage.setItem(key, text) : localStorage.removeItem(key)
  try {
    store()
  } catch {
    // The storage is full. The game has one course open, and asks for no other's edits.
    for (const other of Object.keys(localStorage)) {
      if (other.startsWith(keyOf('')) && other !== key) localStorage.removeItem(other)
    }
    try {
      store()
    } catch {
      // An edit that the log does not hold is answered as unknown.
    }
  }
}

export function addGameEditsTaken(courseId: string, records: readonly GameEditsTakenRecord[]) {
  if (records.length === 0) return
  // Each start of the game counts from 1 again. Records from before it would crowd out the new ones,
  // and be taken for them.
  const first = Math.min(...records.map(({ seq }) => seq))
  const log = new Map([...readLog(courseId)].filter(([seq]) => seq < first))
  const player = currentPlayerId()
  for (const record of records) log.set(record.seq, { ...record, id: crypto.randomUUID(), player })
  writeGameEditsTaken(courseId, log)
}

/** The ids of those that the current player's draft holds. */
export function draftedGameEdits(courseId: string): string[] {
  const current = currentPlayerId()
  return [...readLog(courseId).values()].flatMap(({ id, state, player = current }) =>
    id && state === 'draft' && player === current ? id : [],
  )
}

/** After the draft that held them was submitted or thrown away; without `ids` it held all. */
export function markGameEditsTaken(
  courseId: string,
  state: 'filed' | 'discarded',
  ids: readonly string[] = draftedGameEdits(courseId),
) {
  const log = readLog(courseId)
  const drafted = [...log.values()].filter(
    record => record.state === 'draft' && record.id && ids.includes(record.id),
  )
  if (drafted.length === 0) return
  for (const record of drafted) log.set(record.seq, { ...record, state })
  writeGameEditsTaken(courseId, log)
}
