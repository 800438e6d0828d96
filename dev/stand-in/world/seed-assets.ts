/** Models and a picture that a player of this world has made, as the launcher converted them. */
import { createHash } from 'node:crypto'
import { describeModel, readPictureSize } from './asset-files'
import type { Row } from './row'

export type AssetFile = {
  id: string
  version: number
  createdAt: string
  objectKey: string
  thumbnailKey: string
  bytes: number
  contentHash: string
  facts: object
}

export type Asset = Row & {
  ownerId: string
  kind: 'model' | 'image'
  name: string
  sourceId?: string
  /** The converted course whose allowance holds the asset, in place of the library's. */
  conversionOf?: string
  deleted: boolean
  currentId: string
  versions: AssetFile[]
}

const files = import.meta.glob<string>('./asset-models/*', {
  query: '?inline',
  import: 'default',
  eager: true,
})

const models = [
  { name: 'Fairway bench', files: ['fairway-bench-v1', 'fairway-bench'] },
  { name: 'Burn footbridge', files: ['burn-footbridge'] },
  { name: 'Dry stone wall', files: ['dry-stone-wall'] },
  { name: 'Ball washer', files: ['ball-washer'] },
]

const firstDay = Date.parse('2026-02-14T10:20:00Z')
const weekMs = 7 * 24 * 60 * 60 * 1000

/** Puts their files among the uploads. */
export function seedAssets(uploads: Map<string, Uint8Array>): Asset[] {
  const store = (file: string) => {
    const [, text = ''] = files[`./asset-models/${file}`]!.split(',')
    const bytes = new Uint8Array(Buffer.from(text, 'base64'))
    const key = `assets/player-1/${file}`
    uploads.set(key, bytes)
    return { key, bytes }
  }
  const version = (
    age: number,
    file: string,
    picture: string,
    factsOf: (bytes: Uint8Array) => object,
  ) => {
    const { key, bytes } = store(file)
    return {
      id: `seed-${file}`,
      version: age + 1,
      createdAt: new Date(firstDay + age * weekMs).toISOString(),
      objectKey: key,
      thumbnailKey: picture === file ? key : store(picture).key,
      bytes: bytes.length,
      contentHash: createHash('sha256').update(bytes).digest('hex'),
      facts: factsOf(bytes),
    }
  }
  const asset = (
    place: number,
    kind: Asset['kind'],
    name: string,
    versions: Asset['versions'],
  ): Asset => ({
    id: `a55e7000-0000-4000-8000-00000000000${place}`,
    ownerId: 'player-1',
    kind,
    name,
    sourceId: `seed-${place}`,
    deleted: false,
    currentId: versions.at(-1)!.id,
    versions,
  })
  const crest = version(0, 'club-crest.png', 'club-crest.png', bytes => ({
    imageSize: readPictureSize(bytes),
  }))
  return [
    ...models.map(({ name, files }, index) =>
      asset(
        index + 1,
        'model',
        name,
        files.map((file, age) => version(age, `${file}.glb`, `${file}.webp`, describeModel)),
      ),
    ),
    asset(9, 'image', 'Club crest', [crest]),
  ]
}
