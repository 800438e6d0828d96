import type { TerrainCanvas } from '../../server/types/terrain-canvas'
import {
  noHillshadeHint,
  type OverlayLayerId,
  type OverlayLayerState,
  overlayLayerLabels,
  overlaySourceOf,
  type TiledProviders,
} from './overlay-layers'
import { OverlayLayersPanel } from './overlay-layers-panel'

type OverlayLayersControlProps = {
  canvas: TerrainCanvas | null | undefined
  /** In drawing order. */
  state: readonly OverlayLayerState[]
  onChange: (state: OverlayLayerState[]) => void
  hillshadeUrl: string | null
  tiled?: TiledProviders
}

/** The panel of the pictures that a course's canvas has. */
export function OverlayLayersControl(props: OverlayLayersControlProps) {
  const { canvas, state, onChange, hillshadeUrl, tiled = {} } = props
  if (!canvas) return null
  // The hillshade may still be in the making.
  const isListed = ({ id }: OverlayLayerState) =>
    id === 'osm' || id === 'hillshade' || overlaySourceOf(canvas, id, hillshadeUrl, tiled) !== null
  const shown = state.filter(isListed).toReversed()
  const hasPictures = tiled.google || tiled.bing || Object.values(canvas.satellite).some(Boolean)

  const move = (index: number, direction: 'up' | 'down') => {
    const [layer, other] = [shown[index], shown[direction === 'up' ? index - 1 : index + 1]]
    if (!layer || !other) return
    onChange(state.map(entry => (entry === layer ? other : entry === other ? layer : entry)))
  }

  return (
    <OverlayLayersPanel
      rows={shown.map(({ id, visible, opacity }) => ({
        id,
        label: labelOf(id, tiled),
        hint: id === 'hillshade' && noHillshadeHint(canvas),
        visible,
        opacity,
      }))}
      note={
        !hasPictures &&
        "This canvas has its ground but no satellite imagery — the Terrain step's “Fetch the tracing imagery” adds it."
      }
      onMove={move}
      onPatch={(id, patch) =>
        onChange(state.map(layer => (layer.id === id ? { ...layer, ...patch } : layer)))
      }
    />
  )
}

function labelOf(id: OverlayLayerId, tiled: TiledProviders): string {
  if (id === 'googleInner' && tiled.google) return 'Google'
  if (id === 'bingInner' && tiled.bing) return 'Bing'
  return overlayLayerLabels[id]
}
