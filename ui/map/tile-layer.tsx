import { memo, useMemo, useRef, useState } from 'react'
import type { LatLon } from '../../server/types/place'
import { eastwards, lonLatToMercator, sceneScale } from './map-scene'
import type { StoredTile } from './map-tiles'
import { picturesFor, type TilePicture, withLoaded } from './tile-pictures'

type TileLayerProps = {
  tiles: readonly StoredTile[]
  origin: LatLon
  /** Gets the level of the tile. */
  onFail?: (level: number) => void
}

/** The pictures of one kind of tile, each laid on its place in the scene. */
export const TileLayer = memo(function TileLayer({ tiles, origin, onFail }: TileLayerProps) {
  const [state, setState] = useState(() => ({ tiles, pictures: picturesFor([], tiles) }))
  let { pictures } = state
  if (state.tiles !== tiles) {
    pictures = picturesFor(pictures, tiles)
    setState({ tiles, pictures })
  }
  const arrived = useRef<string[]>([])
  const handlers = useMemo(
    () => ({
      load(name: string) {
        // Dozens arrive together; they are shown once a frame.
        if (arrived.current.push(name) > 1) return
        requestAnimationFrame(() => {
          const names = arrived.current
          arrived.current = []
          setState(before => ({ ...before, pictures: withLoaded(before.pictures, ...names) }))
        })
      },
      fail: (level: number) => onFail?.(level),
    }),
    [onFail],
  )
  const [originX, originY] = useMemo(() => lonLatToMercator(origin), [origin])
  const inOrder = useMemo(() => pictures.toSorted((a, b) => a.tile.z - b.tile.z), [pictures])
  return inOrder.map(picture => (
    <TileImage
      key={picture.name}
      picture={picture}
      originX={originX}
      originY={originY}
      handlers={handlers}
    />
  ))
})

/** Seconds until a picture that didn't load is asked for again: the connection may have been gone. */
const pausesS = [5, 15, 40]

/** How far a picture reaches over its tile, so that no line of the ground shows between two. */
const overlap = 0.5 / 256

const TileImage = memo(function TileImage(props: {
  picture: TilePicture
  originX: number
  originY: number
  handlers: { load(name: string): void; fail(level: number): void }
}) {
  const { picture, originX, originY, handlers } = props
  const { tile, url, name, isHidden } = picture
  const [failures, setFailures] = useState(0)
  const side = sceneScale / 2 ** tile.z
  const middle = eastwards(originX, (tile.x + 0.5) / 2 ** tile.z) * sceneScale
  return (
    <image
      key={failures}
      href={url}
      x={middle - side * (0.5 + overlap)}
      y={tile.y * side - originY * sceneScale - side * overlap}
      width={side * (1 + 2 * overlap)}
      height={side * (1 + 2 * overlap)}
      preserveAspectRatio="none"
      visibility={isHidden ? 'hidden' : undefined}
      onLoad={() => handlers.load(name)}
      onError={() => {
        handlers.fail(tile.z)
        const pause = pausesS[failures]
        if (pause) setTimeout(() => setFailures(failures + 1), pause * 1_000)
      }}
    />
  )
})
