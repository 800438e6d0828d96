/** What was already uploaded of a design's meshes. The host keeps it beside their export. */
export type BringRecord = {
  version: 1
  /** The design's course. */
  original: string
  /** In metres. Positions and lifts belong to a canvas of this size. */
  canvasSize: number
  /** By the key of the mesh variant. */
  uploaded: Record<string, { assetId: string; contentHash: string }>
}

export const newBringRecord = (original: string, canvasSize: number): BringRecord => ({
  version: 1,
  original,
  canvasSize,
  uploaded: {},
})

/** A new record when there is none, or the stored one was made for something else. */
export function parseBringRecord(
  text: string | null | undefined,
  original: string,
  canvasSize: number,
): BringRecord {
  const stored = parse(text) as Partial<BringRecord> | null
  const fits =
    stored?.version === 1 &&
    stored.original === original &&
    stored.canvasSize === canvasSize &&
    typeof stored.uploaded === 'object' &&
    stored.uploaded !== null
  return fits ? (stored as BringRecord) : newBringRecord(original, canvasSize)
}

function parse(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text ?? '')
  } catch {
    return null
  }
}
