/**
 * Keeps on this machine what takes long to work out for a course's map. It lies under all that it was made from,
 * the program included, and so holds for as long as it is found.
 */

const cacheName = 'course-maps'
/** Two for each of the latest versions of courses, some fifteen megabytes together. */
const mostKept = 8
/** Smaller ones are made as fast as they are read. */
const leastLength = 100_000
/** What can wait leaves a page its first moments. */
const restMs = 3000

export type Content = string | Blob | ArrayBuffer | Uint8Array

export type KeptMap = {
  /** Undefined until it has been made once. */
  text?: string
  keep(text: string): void
}

export async function keptMap(from: readonly Content[]): Promise<KeptMap> {
  const nothingKept = { keep() {} }
  // Live reload changes the program, and not its name.
  if (!import.meta.env.PROD) return nothingKept
  // Where nothing can be kept, it is made each time.
  return findKept(from).catch(() => nothingKept)
}

async function findKept(from: readonly Content[]): Promise<KeptMap> {
  const maps = await caches.open(cacheName)
  const digests = await Promise.all(from.map(digest))
  // The browser wants an address.
  const key = `/${cacheName}/${await digest(digests.join())}`
  const found = await maps.match(key)
  return {
    text: await (await found?.blob())?.text(),
    keep: text => void keep(maps, key, text).catch(() => {}),
  }
}

async function keep(maps: Cache, key: string, text: string): Promise<void> {
  if (text.length < leastLength) return
  await new Promise(resolve => setTimeout(resolve, restMs))
  // If the player has signed out since, this cache is gone, and what is put into it goes nowhere.
  await maps.put(key, new Response(text))
  const keys = await maps.keys()
  for (const oldest of keys.slice(0, -mostKept)) await maps.delete(oldest)
}

export async function forgetKeptMaps(): Promise<void> {
  if ('caches' in globalThis) await caches.delete(cacheName)
}

const digests = new WeakMap<object, Promise<string>>()

function digest(content: Content): Promise<string> {
  if (typeof content === 'string') return digestOf(new TextEncoder().encode(content))
  const known = digests.get(content) ?? digestOf(content)
  digests.set(content, known)
  return known
}

async function digestOf(content: Exclude<Content, string>): Promise<string> {
  const bytes = content instanceof Blob ? await content.arrayBuffer() : content
  const hash = await crypto.subtle.digest('SHA-256', bytes as BufferSource)
  return Array.from(new Uint8Array(hash), byte => byte.toString(16).padStart(2, '0')).join('')
}
