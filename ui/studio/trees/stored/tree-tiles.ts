/** The trees that stand on a course and around it, as the server holds them. */

import { type QueryClient, useQueries, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { memoizePerRecord } from '../../../../course/basics/memoize-per-record'
import { canvasBox } from '../../../../course/geometry/canvas-geometry'
import { makeCanvasUnprojector } from '../../../../course/geometry/canvas-projection'
import { longitudeNear } from '../../../../course/geometry/date-line'
import type { Frame } from '../../../../course/geometry/frame'
import { treeTile } from '../../../../course/sources/trace/row-source-provider'
import type { LonLatBox } from '../../../../course/sources/trace/source-provider'
import { type TreeBlockKey, tileBlocksFor } from '../../../../course/sources/trees/tree-blocks'
import type { TreeTileRow } from '../../../../course/sources/trees/tree-tile-row'
import type { TreeBlock, TreeStoreRecord } from '../../../../server/types/map-layers'
import { courseKey } from '../../../courses/course-queries'
import { mapLayersApi } from '../../../frame/api/server'

export type CourseTreeTiles = {
  blocks: readonly TreeBlock[]
  tiles: readonly TreeTileRow[]
  stores?: TreeStoreRecord[]
}

export function outerLonLatBox(frame: Frame): LonLatBox {
  const { minX, minY, maxX, maxY } = canvasBox(frame.canvasSize, frame.outerCanvasSize)
  const unproject = makeCanvasUnprojector(frame, frame.canvasSize)
  const corners = [minX, maxX].flatMap(x => [minY, maxY].map(y => unproject(x, y)))
  const lons = corners.map(([lon]) => longitudeNear(lon, frame.center[0]))
  const lats = corners.map(([, lat]) => lat)
  return {
    minLon: Math.min(...lons),
    maxLon: Math.max(...lons),
    minLat: Math.min(...lats),
    maxLat: Math.max(...lats),
  }
}

const treeBlockKey = (courseId: string, { by, bx }: TreeBlockKey) =>
  courseKey('mapLayers', courseId, 'treeBlock', by, bx)

/** All of a course's together. */
const treeBlocksKey = (courseId: string) => courseKey('mapLayers', courseId, 'treeBlocks')

export const treesReadAt = (cache: QueryClient, courseId: string): number =>
  Math.max(
    0,
    ...cache
      .getQueryCache()
      .findAll({ queryKey: treeBlocksKey(courseId) })
      .map(({ state }) => state.dataUpdatedAt),
  )

const requestsAtOnce = 6

/** Nothing until all blocks are there. */
export const useTreeTilesForFrame = (
  courseId: string,
  frame: Frame | null | undefined,
): CourseTreeTiles | undefined => useTreeTilesQuery(courseId, frame).data

export function useTreeTilesQuery(courseId: string, frame: Frame | null | undefined) {
  const client = useQueryClient()
  const blocks = useMemo(() => (frame ? tileBlocksFor(outerLonLatBox(frame)) : []), [frame])
  return useQuery({
    queryKey: [...treeBlocksKey(courseId), blocks.map(({ by, bx }) => `${by}:${bx}`)],
    queryFn: async () => joined(await loadBlocks(courseId, blocks, client)),
    enabled: blocks.length > 0,
    staleTime: Number.POSITIVE_INFINITY,
    structuralSharing: false,
    meta: { quiet: true },
  })
}

/**
 * The blocks that have come so far. Read again they change all at once, since some would already have
 * the trees that are still drawn from what was submitted.
 */
export function useTreeBlocks(
  courseId: string,
  frame: Frame | null | undefined,
): readonly TreeBlock[] {
  const { data } = useTreeTilesQuery(courseId, frame)
  const queries = useMemo(
    () =>
      (frame ? tileBlocksFor(outerLonLatBox(frame)) : []).map(block => ({
        queryKey: treeBlockKey(courseId, block),
        queryFn: () => mapLayersApi.treeBlock(courseId, block.by, block.bx),
        // They are loaded above, a few at a time.
        enabled: false,
        notifyOnChangeProps: ['data' as const],
      })),
    [courseId, frame],
  )
  const loaded = useQueries({ queries, combine: loadedBlocks })
  return data?.blocks ?? loaded
}

const loadedBlocks = (results: readonly { data?: TreeBlock }[]) =>
  results.flatMap(({ data }) => data ?? [])

/** A course has some fifty, and all at once would hold up the page and whatever else it asks. */
async function loadBlocks(courseId: string, keys: readonly TreeBlockKey[], client: QueryClient) {
  const blocks: TreeBlock[] = []
  const waiting = [...keys.entries()]
  const loadNext = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const [index, { by, bx }] = next
      blocks[index] = await client.query({
        queryKey: treeBlockKey(courseId, { by, bx }),
        queryFn: () => mapLayersApi.treeBlock(courseId, by, bx),
        staleTime: Number.POSITIVE_INFINITY,
        meta: { quiet: true },
      })
    }
  }
  await Promise.all(Array.from({ length: requestsAtOnce }, loadNext))
  return blocks
}

/** A tile whose bytes cannot be read is left out. */
export const rowsOfBlock = memoizePerRecord((block: TreeBlock): TreeTileRow[] =>
  block.tiles.flatMap(treeTile),
)

function joined(blocks: readonly TreeBlock[]): CourseTreeTiles {
  const tiles = blocks.flatMap(block => rowsOfBlock(block))
  if (!blocks.some(({ stores }) => stores)) return { blocks, tiles }
  const stores = new Map<string, TreeStoreRecord>()
  for (const store of blocks.flatMap(block => block.stores ?? [])) {
    const { minLon, minLat, maxLon, maxLat } = store
    stores.set([minLon, minLat, maxLon, maxLat].join(), store)
  }
  return { blocks, tiles, stores: [...stores.values()] }
}
