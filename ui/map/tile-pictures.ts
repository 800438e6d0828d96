/** Pictures stay until what replaces them has arrived, so that a map never shows holes between. */
import type { TileKey } from './imagery-tiles'
import { type StoredTile, tileName } from './map-tiles'

export type TilePicture = StoredTile & {
  name: string
  isLoaded: boolean
  /** Among the tiles of the present view. */
  isWanted: boolean
  /** Others lie over it, or it is out of sight. */
  isHidden: boolean
}

const mostKept = 160

export function tilesMeet(a: TileKey, b: TileKey): boolean {
  const [coarse, fine] = a.z <= b.z ? [a, b] : [b, a]
  const up = fine.z - coarse.z
  return fine.x >> up === coarse.x && fine.y >> up === coarse.y
}

/** What to draw for a new view, coarse levels first; `before` is what was drawn until now. */
export function picturesFor(
  before: readonly TilePicture[],
  tiles: readonly StoredTile[],
): TilePicture[] {
  const known = new Map(before.map(picture => [picture.name, picture]))
  const wanted = new Map<string, TilePicture>()
  for (const { tile, url } of tiles) {
    const name = tileName(tile)
    const old = known.get(name)
    const isLoaded = old?.url === url && old.isLoaded
    wanted.set(name, { tile, url, name, isLoaded, isWanted: true, isHidden: false })
  }
  const kept = before.filter(({ name, isLoaded }) => isLoaded && !wanted.has(name))
  // Those wanted last are at the end, so the oldest go first.
  const rest = kept.slice(Math.max(0, kept.length + wanted.size - mostKept))
  return hideCovered([...rest.map(toKept), ...wanted.values()])
}

const toKept = (picture: TilePicture): TilePicture =>
  picture.isWanted ? { ...picture, isWanted: false } : picture

export function withLoaded(pictures: readonly TilePicture[], ...names: string[]): TilePicture[] {
  return hideCovered(
    pictures.map(picture =>
      names.includes(picture.name) ? { ...picture, isLoaded: true } : picture,
    ),
  )
}

function hideCovered(pictures: TilePicture[]): TilePicture[] {
  const missing = pictures.filter(({ isWanted, isLoaded }) => isWanted && !isLoaded)
  return pictures.map(picture => {
    const isHidden = !picture.isWanted && !missing.some(({ tile }) => tilesMeet(tile, picture.tile))
    return isHidden === picture.isHidden ? picture : { ...picture, isHidden }
  })
}
