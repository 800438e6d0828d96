import { expect, test } from 'vitest'
import type { TileKey } from './imagery-tiles'
import {
  imageryDepthBackoff,
  storedTileLookup,
  storedTilesCovering,
  tileLevelFor,
  tileName,
  tilesCovering,
  worldTilePath,
} from './map-tiles'
import { picturesFor, type TilePicture, withLoaded } from './tile-pictures'

const at = (z: number, x: number, y: number): TileKey => ({ z, x, y })

test('tiles cover a box row by row, and stay in the world', () => {
  const box = { minX: 0.3, maxX: 0.6, minY: 0.7, maxY: 1.2 }
  expect(tilesCovering(box, 2).map(tileName)).toEqual(['2/1/2', '2/2/2', '2/1/3', '2/2/3'])
  expect([1 / 256, 1 / 2 ** 40, 10].map(unit => tileLevelFor(unit, 19))).toEqual([0, 19, 0])
  expect(worldTilePath('imagery', at(3, 1, 2))).toContain('World_Imagery/MapServer/tile/3/2/1?')
})

test('only the deepest level that fails makes the map shallower, down to 14', () => {
  expect(imageryDepthBackoff(20, 19)).toBe(20)
  expect(imageryDepthBackoff(20, 20)).toBe(19)
  expect(imageryDepthBackoff(14, 14)).toBe(14)
})

test('a stored tile stands in for those up to two levels below it', () => {
  const hash = 'h'
  const lookup = storedTileLookup(
    { sources: { bing: [[15, 10, 12, hash, 'p', 0, 1]] }, urlOf: ([z]) => `level-${z}` },
    'bing',
  )!
  expect(storedTilesCovering([at(17, 40, 48), at(17, 43, 51)], lookup)).toEqual([
    { tile: at(15, 10, 12), url: 'level-15' },
  ])
  expect(storedTilesCovering([at(18, 80, 96)], lookup)).toEqual([])
  expect(storedTileLookup(null, 'bing')).toBeNull()
})

/** The names of what is seen, in drawing order. */
const seen = (pictures: TilePicture[]) =>
  pictures.filter(({ isHidden, isLoaded }) => isLoaded && !isHidden).map(({ name }) => name)

test('a coarse picture stays until all the finer ones over it have arrived', () => {
  const tiles = (...keys: TileKey[]) => keys.map(tile => ({ tile, url: tileName(tile) }))
  const children = [at(2, 0, 0), at(2, 1, 0), at(2, 0, 1), at(2, 1, 1)]
  let pictures = withLoaded(picturesFor([], tiles(at(1, 0, 0))), '1/0/0')
  pictures = picturesFor(pictures, tiles(...children))
  for (const child of children.slice(0, 3)) pictures = withLoaded(pictures, tileName(child))
  expect(seen(pictures)).toContain('1/0/0')
  pictures = withLoaded(pictures, '2/1/1')
  expect(seen(pictures)).toEqual(children.map(tileName))

  // Zooming out, the finer ones fill in for the coarse one.
  pictures = picturesFor(pictures, tiles(at(0, 0, 0)))
  expect(seen(pictures)).toHaveLength(5)
  expect(seen(withLoaded(pictures, '0/0/0'))).toEqual(['0/0/0'])
})
