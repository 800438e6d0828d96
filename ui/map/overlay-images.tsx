import type { Point } from '../../course/geometry/point'
import type { LatLon } from '../../server/types/place'
import type { MetreOffset, TerrainCanvas } from '../../server/types/terrain-canvas'
import {
  type OverlayLayerId,
  type OverlayLayerState,
  overlaySourceOf,
  type TiledProviders,
} from './overlay-layers'
import { overlayImageMatrix } from './overlay-matrix'

type OverlayImagesProps = {
  canvas: TerrainCanvas | null | undefined
  state: readonly OverlayLayerState[]
  hillshadeUrl: string | null
  /** Metres east and north; the hillshade lies where the ground does. */
  offsets?: Partial<Record<OverlayLayerId, MetreOffset>>
  unitsPerMetre?: number
  toScene: (at: LatLon) => Point
  tiled?: TiledProviders
}

/** The visible pictures of a canvas, in a map's scene. */
export function OverlayImages(props: OverlayImagesProps) {
  const { canvas, state, hillshadeUrl, offsets = {}, unitsPerMetre = 1, toScene, tiled } = props
  if (!canvas) return null
  const matrices = {
    inner: overlayImageMatrix(canvas, toScene, 'inner'),
    outer: overlayImageMatrix(canvas, toScene, 'outer'),
  }
  if (!matrices.inner) return null
  const pictures = state.flatMap(({ id, visible, opacity }) => {
    const source = visible ? overlaySourceOf(canvas, id, hillshadeUrl, tiled) : null
    const matrix = source && !source.tiled && matrices[source.extent]
    if (!source || !matrix) return []
    const offset = id === 'hillshade' ? undefined : offsets[id]
    const shift = offset
      ? `translate(${offset.x * unitsPerMetre} ${-offset.y * unitsPerMetre}) `
      : ''
    return (
      <g key={id} transform={`${shift}matrix(${matrix})`}>
        <image
          href={source.url}
          width="1"
          height="1"
          preserveAspectRatio="none"
          opacity={opacity}
        />
      </g>
    )
  })
  return pictures.length > 0 && <g pointerEvents="none">{pictures}</g>
}
