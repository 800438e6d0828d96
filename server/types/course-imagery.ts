/** Aerial pictures of a course, kept as tiles in large packs. */
export type ImagerySource = 'google' | 'bing' | 'esri'

export type CourseImageryRecord = {
  manifests: { url: string }[]
  /** An address with `{pack}` in place of a pack's name. */
  packUrlTemplate: string
}

type Tile<Pack> = [
  z: number,
  x: number,
  y: number,
  hash: string,
  pack: Pack,
  offset: number,
  length: number,
]

/** A Web Mercator tile and where its bytes lie. */
export type ImageryTileRow = Tile<string>

export type ImageryManifest = {
  /** Their packs are places in `packs`. */
  sources: Partial<Record<ImagerySource, Tile<number>[]>>
  packs: string[]
}
