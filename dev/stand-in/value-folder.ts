/**
 * Values by name in a folder. What is written together is there together or not at all, however the program
 * ends and however full the disk is.
 */
import { randomUUID } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { deserialize } from 'node:v8'

const indexName = 'index.json'

export function openValueFolder(folder: string) {
  const index = join(folder, indexName)
  mkdirSync(folder, { recursive: true })
  /** Null stands for what was deleted. */
  let files = new Map<string, string | null>(
    existsSync(index) ? JSON.parse(readFileSync(index, 'utf8')) : [],
  )

  return {
    isDeleted: (name: string) => files.get(name) === null,
    read(name: string): unknown {
      const file = files.get(name)
      return file ? deserialize(readFileSync(join(folder, file))) : undefined
    },
    write(changes: ReadonlyMap<string, Uint8Array | null>) {
      const next = new Map(files)
      for (const [name, bytes] of changes) {
        const file = bytes && `${name.replaceAll('/', '.')}.${randomUUID()}`
        if (file) writeFileSync(join(folder, file), bytes, { flush: true })
        next.set(name, file)
      }
      replaceFile(index, JSON.stringify([...next]))
      files = next
      const used = new Set<string | null>([indexName, ...files.values()])
      for (const file of readdirSync(folder)) if (!used.has(file)) rmSync(join(folder, file))
    },
    /** Leaves the file where it is, though nobody reads it any longer. */
    leave(name: string): string {
      const file = files.get(name)!
      files.delete(name)
      files.set(file, file)
      return join(folder, file)
    },
  }
}

/** Half a file never takes the place of a whole one. */
export function replaceFile(path: string, content: string | Uint8Array) {
  const unfinished = `${path}.new`
  try {
    writeFileSync(unfinished, content, { flush: true })
    renameSync(unfinished, path)
  } finally {
    rmSync(unfinished, { force: true })
  }
}
