/** Files that somebody uploaded, by key. */
export type Files = {
  get(key: string): Uint8Array | undefined
  set(key: string, bytes: Uint8Array): void
}
