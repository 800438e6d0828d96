/**
 * Keeps what the stand-in server remembers in a folder, so that its next start goes on from there. Uploaded
 * files lie beside it, each written once.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { deserialize, serialize } from 'node:v8'
import { type State, seedState, withNextId } from './state'
import type { Files } from './world/files'

/** Counts up whenever what is remembered gets another shape. An older world is put aside. */
const format = 1

/** Edits come in quick succession, and a world takes a moment to write. */
const restMs = 2000

export type KeptState = ReturnType<typeof openKeptState>

export function openKeptState(folder: string) {
  const [world, uploads, packs] = ['world', 'uploads', 'terrain-packs'].map(name =>
    join(folder, name),
  )
  const files = { uploads: filesIn(uploads!), packs: filesIn(packs!) }
  const state = readState(world!, files) ?? seedState(files)
  let timer: NodeJS.Timeout | undefined

  function write() {
    clearTimeout(timer)
    timer = undefined
    const { nextId: _, uploads: __, terrain, ...rest } = state
    const { packs: ___, ...builds } = terrain
    writeWhole(world!, serialize({ format, rest, builds }))
  }

  return {
    state,
    changed: () => void (timer ??= setTimeout(write, restMs)),
    /** What was changed last is written, too. */
    close: () => timer && write(),
  }
}

function readState(
  path: string,
  { uploads, packs }: { uploads: Files; packs: Files },
): State | null {
  if (!existsSync(path)) return null
  const kept = deserialize(readFileSync(path))
  if (kept.format !== format) {
    renameSync(path, `${path}-${kept.format}`)
    return null
  }
  return withNextId({ ...kept.rest, uploads, terrain: { ...kept.builds, packs } })
}

/** Half a file never takes the place of a whole one. */
function writeWhole(path: string, bytes: Uint8Array) {
  writeFileSync(`${path}.new`, bytes)
  renameSync(`${path}.new`, path)
}

function filesIn(folder: string): Files {
  mkdirSync(folder, { recursive: true })
  const pathOf = (key: string) => join(folder, createHash('sha256').update(key).digest('hex'))
  return {
    get: key => (existsSync(pathOf(key)) ? readFileSync(pathOf(key)) : undefined),
    set: (key, bytes) => writeWhole(pathOf(key), bytes),
  }
}
