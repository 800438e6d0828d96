/**
 * Keeps on this machine what takes long to work out for a course's map. An answer lies under all that it
 * was made from, the program included, and so holds for as long as it is found.
 */
import { databaseOpener, ended, resultOf } from './page-database'

const [texts, uses] = ['texts', 'uses']
const openDatabase = databaseOpener('teskgolf-course-maps', [texts, uses])
/** Two for each of the latest courses, some fifteen megabytes together. */
const mostAnswers = 8

/** What can wait leaves a page its first moments. */
export const catchUpMs = 3000

export type KeptAnswer = {
  /** The same for the same answer; undefined where none can be kept. */
  key?: string
  /** Undefined until it has been worked out once. */
  text: string | undefined
  keep(text: string): Promise<void>
}

/**
 * `program` is the address of the module that asks. A build names it after its code, and after that of the
 * workers it starts.
 */
export async function keptAnswer(program: string, from: readonly Content[]): Promise<KeptAnswer> {
  const nothingKept: KeptAnswer = { text: undefined, keep: async () => {} }
  if (!import.meta.env.PROD) return nothingKept
  try {
    const key = (await Promise.all([program, ...from].map(digest))).join()
    const database = await openDatabase()
    const text = await resultOf<string | undefined>(
      database.transaction(texts).objectStore(texts).get(key),
    )
    if (text) database.transaction(uses, 'readwrite').objectStore(uses).put(Date.now(), key)
    return { key, text, keep: answer => keep(database, key, answer).catch(() => {}) }
  } catch {
    // Where nothing can be kept, it is worked out each time.
    return nothingKept
  }
}

type Content = string | Blob | ArrayBuffer | Uint8Array

async function digest(content: Content): Promise<string> {
  const bytes = content instanceof Blob ? await content.arrayBuffer() : content
  const data = typeof bytes === 'string' ? new TextEncoder().encode(bytes) : bytes
  const hash = await crypto.subtle.digest('SHA-256', data as BufferSource)
  return new Uint8Array(hash).join('.')
}

async function keep(database: IDBDatabase, key: string, text: string): Promise<void> {
  await new Promise(resolve => setTimeout(resolve, catchUpMs))
  const transaction = database.transaction([texts, uses], 'readwrite')
  const [answers, used] = [transaction.objectStore(texts), transaction.objectStore(uses)]
  answers.put(text, key)
  used.put(Date.now(), key)
  const [keys, times] = await Promise.all([
    resultOf(used.getAllKeys()),
    resultOf<number[]>(used.getAll()),
  ])
  const latestFirst = keys.map((key, at) => ({ key, time: times[at]! }))
  latestFirst.sort((a, b) => b.time - a.time)
  for (const { key } of latestFirst.slice(mostAnswers)) {
    answers.delete(key)
    used.delete(key)
  }
  await ended(transaction)
}
