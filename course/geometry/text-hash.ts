/**
 * FNV-1a over the text's code units, as a signed whole number. Stored courses and the shared
 * terrain cache rely on its exact value.
 */
export function textHash(text: string, start = 2166136261): number {
  let hash = start
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  }
  return hash
}
