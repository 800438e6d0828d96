/** The trees of the canopy map, which lie on the course by an offset of their own. */
import { useQuery } from '@tanstack/react-query'
import type { Frame } from '../../../../course/geometry/frame'
import type { LayoutFeature, LayoutLayer } from '../../../../course/layout/layout-document'
import { datumConverter } from '../../../../course/sources/trace/canvas-datum'
import { unpackTree } from '../../../../course/sources/trees/placed-tree'
import { type TreeTileRow, treesOfRow } from '../../../../course/sources/trees/tree-tile-row'
import { courseKey } from '../../../courses/course-queries'
import { directoryApi } from '../../../frame/api/server'

export const alignCanopyOverlayId = 'align-canopy'
const canopyTreeLimit = 4000

export type CanopyTree = { x: number; y: number; crownM: number }

export const useCanopyOffset = (courseId: string, enabled = true) =>
  useQuery({
    queryKey: courseKey('mapLayers', courseId, 'canopyOffset'),
    queryFn: () => directoryApi.canopyOffset(courseId),
    enabled: enabled && courseId !== '',
    staleTime: 5 * 60_000,
  })

/** Where the game has them: it moves all trees with the map's data. */
export function canopyTreesFromTiles(rows: readonly TreeTileRow[], frame: Frame): CanopyTree[] {
  const { toCanvas } = datumConverter(frame, 'source')
  const trees = rows.flatMap(row => {
    try {
      return treesOfRow(row).flatMap((record): CanopyTree[] => {
        const tree = unpackTree({ y: row.tileY, x: row.tileX }, record)
        const { lon, lat, source, edited, removed, crownM } = tree
        if (source !== 'canopy' || edited || removed) return []
        const [x, y] = toCanvas([lon, lat])
        const isOnCanvas = Math.min(x, y) >= 0 && Math.max(x, y) <= frame.canvasSize
        return isOnCanvas ? [{ x, y, crownM: crownM ?? 4 }] : []
      })
    } catch {
      // A tile that cannot be read leaves the others.
      return []
    }
  })
  if (trees.length <= canopyTreeLimit) return trees
  return Array.from(
    { length: canopyTreeLimit },
    (_, index) => trees[Math.floor((index * trees.length) / canopyTreeLimit)]!,
  )
}

export function canopyTreeShapes(
  trees: readonly CanopyTree[],
  { x: dx, y: dy }: { x: number; y: number },
  opacity: number,
): { features: LayoutFeature[]; layer: LayoutLayer } {
  const features = trees.map(
    ({ x, y, crownM }, index): LayoutFeature => ({
      id: `canopy-${index}`,
      name: 'Canopy tree',
      surface: 'trees',
      color: '#22c55e',
      points: [[x + dx, y + dy]],
      visible: true,
      layerId: alignCanopyOverlayId,
      renderType: 'point',
      pointRadius: Math.min(6, Math.max(1.5, crownM / 2)),
      curveEnabled: false,
      curveTension: 0.3,
      curveSegments: 6,
    }),
  )
  const layer: LayoutLayer = {
    id: alignCanopyOverlayId,
    name: 'Canopy trees',
    visible: true,
    opacity,
    locked: false,
    featureIds: features.map(({ id }) => id),
  }
  return { features, layer }
}
