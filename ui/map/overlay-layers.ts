/** The pictures that a map may lay under the course's shapes. */
import type { TerrainCanvas } from '../../server/types/terrain-canvas'
import { isTooWideForHeights } from './load-terrain-tiles'

export type OverlayLayerId = keyof typeof overlayLayerLabels

export const overlayLayerLabels = {
  hillshade: 'Hillshade',
  bingOuter: 'Bing (outer)',
  googleOuter: 'Google (outer)',
  googleInner: 'Google (inner)',
  bingInner: 'Bing (inner)',
  osm: 'Course shapes',
} as const

export type OverlayLayerState = { id: OverlayLayerId; visible: boolean; opacity: number }

/** First drawn lowest. */
export const overlayLayerList: readonly OverlayLayerState[] = [
  { id: 'hillshade', visible: false, opacity: 1 },
  { id: 'bingOuter', visible: false, opacity: 1 },
  { id: 'googleOuter', visible: false, opacity: 1 },
  { id: 'googleInner', visible: false, opacity: 1 },
  { id: 'bingInner', visible: true, opacity: 1 },
  { id: 'osm', visible: true, opacity: 0.3 },
]

/** The providers whose pictures the map draws from stored tiles. */
export type TiledProviders = { google?: boolean; bing?: boolean }

/** Shows the Google picture where there is no Bing one. */
export function overlayLayersFor(
  record: TerrainCanvas | null | undefined,
  tiled: TiledProviders = {},
): OverlayLayerState[] {
  const { bingInner, googleInner } = record?.satellite ?? {}
  if (bingInner || tiled.bing || !(googleInner || tiled.google)) return [...overlayLayerList]
  return overlayLayerList.map(layer => {
    if (layer.id === 'bingInner') return { ...layer, visible: false }
    return layer.id === 'googleInner' ? { ...layer, visible: true } : layer
  })
}

export const noHillshadeHint = (record: TerrainCanvas) =>
  !record.hillshade && isTooWideForHeights(record) && 'none over 5 km'

export type OverlaySource = { url: string; extent: 'inner' | 'outer'; tiled?: true }

const providerOf = (id: OverlayLayerId) => {
  if (id.startsWith('google')) return 'google'
  return id.startsWith('bing') ? 'bing' : null
}

/** Null for a layer that is no picture, or has none. */
export function overlaySourceOf(
  record: TerrainCanvas,
  id: OverlayLayerId,
  hillshadeUrl: string | null,
  tiled: TiledProviders = {},
): OverlaySource | null {
  if (id === 'osm') return null
  const provider = providerOf(id)
  const extent = id === 'googleOuter' || id === 'bingOuter' ? 'outer' : 'inner'
  if (provider && tiled[provider]) {
    return extent === 'inner' ? { url: '', extent, tiled: true } : null
  }
  const url = id === 'hillshade' ? record.hillshade || hillshadeUrl : record.satellite[id]
  return url ? { url, extent } : null
}
