/**
 * Keeps what is done to the stand-in server's world in a folder: each row and value that is no longer as in a new
 * world. All others are made anew at each start, so that they go with the calendar and the code.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { deserialize, serialize } from 'node:v8'
import { isPlainObject, mapRecord } from '../../course/catalogs/json-value'
import { playerCard } from './courses/directory'
import { holeLayoutOf } from './courses/hole-layout'
import { shareClubs } from './courses/shared-club'
import { type Files, type State, seedState } from './state'
import { openValueFolder, replaceFile } from './value-folder'
import { newAccount } from './world/accounts'
import { type Course, makeCourse } from './world/course/course'
import { lazily } from './world/lazily'
import type { Row } from './world/row'

/** Edits come in quick succession. */
const restMs = 2000

/** Rows that an earlier version of this code has kept get what new ones have by now. */
const completed: Record<string, (row: never) => unknown> = {
  accounts: newAccount,
  courses(kept: Course) {
    const course = makeCourse(0, kept.club, kept.name, [], kept)
    // These fail where this version can't read it.
    playerCard(course)
    holeLayoutOf(course)
    return course
  },
}

export type KeptState = ReturnType<typeof openKeptState>

export function openKeptState(folder: string) {
  const kept = openValueFolder(join(folder, 'world'))
  const fresh = seedState()
  const { nextId } = fresh
  const apart = { nextId, uploads: filesIn(join(folder, 'uploads'), fresh.uploads) }
  const names = Object.keys(fresh).filter(name => !Object.hasOwn(apart, name)) as (keyof State)[]
  const makers = names.map(name => [name, () => open(name)])
  const state = lazily(apart, Object.fromEntries(makers)) as State
  /** How everything was when it was last looked at. */
  let known: Parts = new Map()
  let isKeeping = true
  let timer: NodeJS.Timeout | undefined

  function open(name: keyof State) {
    const part = asKept(fresh[name], name)
    if (name === 'courses') shareClubs(part as Course[])
    addParts(known, part, name)
    return part
  }

  /** As it was left, or else as it is in a new world. */
  function asKept(part: unknown, path: string): unknown {
    if (isRows(part)) {
      const rows = new Map(part.map(row => [row.id, row]))
      const ids = [...((read(path) as string[] | undefined) ?? []), ...rows.keys()]
      return [...new Set(ids)].flatMap(id => {
        const place = `${path}/${id}`
        const row = kept.isDeleted(place) ? null : (read(place, completed[path]) ?? rows.get(id))
        const drafts = read(`${place}/drafts`)
        // A copy: the rest of a new world is still to be made from its own rows.
        return row ? { ...row, ...(drafts ? { drafts } : undefined) } : []
      })
    }
    if (isPlainObject(part)) return mapRecord(part, (one, key) => asKept(one, `${path}/${key}`))
    return read(path) ?? part
  }

  function read(path: string, complete?: (row: never) => unknown): unknown {
    let value: unknown
    try {
      value = kept.read(path)
      return value && complete ? complete(value as never) : value
    } catch (error) {
      const { name = path } = (value ?? {}) as { name?: string }
      console.error(`“${name}”, kept by an earlier version, can’t be read by this one: ${error}`)
      console.error(`It stays in ${kept.leave(path)}`)
      return undefined
    }
  }

  function save() {
    clearTimeout(timer)
    timer = undefined
    try {
      const now: Parts = new Map()
      for (const name of names) addParts(now, state[name], name)
      const changes = new Map<string, Buffer | null>()
      for (const [path, bytes] of now) if (!isSame(known.get(path), bytes)) changes.set(path, bytes)
      for (const path of known.keys()) if (!now.has(path)) changes.set(path, null)
      if (changes.size > 0) kept.write(changes)
      known = now
      isKeeping = true
    } catch (error) {
      // On a full disk, say. The next change tries it again.
      if (isKeeping) console.error(`What is done now can’t be kept: ${error}`)
      isKeeping = false
    }
  }

  return { state, save, changed: () => void (timer ??= setTimeout(save, restMs)) }
}

type Parts = Map<string, Buffer>

const isRows = (value: unknown): value is Row[] =>
  Array.isArray(value) && value.every(row => isPlainObject(row) && 'id' in row)

/** Each row of a list is one by itself. */
function addParts(parts: Parts, value: unknown, path: string) {
  if (isRows(value)) {
    parts.set(path, serialize(value.map(({ id }) => id)))
    for (const { drafts, ...row } of value) {
      parts.set(`${path}/${row.id}`, serialize(row))
      // Saved every second while somebody works, and small beside their course.
      if (drafts) parts.set(`${path}/${row.id}/drafts`, serialize(drafts))
    }
  } else if (isPlainObject(value)) {
    for (const [key, part] of Object.entries(value)) addParts(parts, part, `${path}/${key}`)
  } else parts.set(path, serialize(value))
}

/** One list or number may be written in two ways. */
const isSame = (before: Buffer | undefined, now: Buffer) =>
  before?.equals(now) || (before && isDeepStrictEqual(deserialize(before), deserialize(now)))

function filesIn(folder: string, seeded: Files): Files {
  mkdirSync(folder, { recursive: true })
  const pathOf = (key: string) => join(folder, createHash('sha256').update(key).digest('hex'))
  return {
    get: key => (existsSync(pathOf(key)) ? readFileSync(pathOf(key)) : seeded.get(key)),
    set: (key, bytes) => replaceFile(pathOf(key), bytes),
  }
}
