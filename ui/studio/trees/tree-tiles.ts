/** The trees that stand on a course and around it, as the server holds them. */
import { useQueries } from '@tanstack/react-query'
import { useMemo } from 'react'
import { canvasBox } from '../../../course/geometry/canvas-geometry'
import { makeCanvasUnprojector } from '../../../course/geometry/canvas-projection'
import type { Frame } from '../../../course/geometry/frame'
import { treeTile } from '../../../course/sources/trace/row-source-provider'
import type { LonLatBox } from '../../../course/sources/trace/source-provider'
import { type TreeBlockKey, treeBlocksIn } from '../../../course/sources/trees/tree-blocks'
import type { TreeTileRow } from '../../../course/sources/trees/tree-tile-row'
import type { TreeBlock, TreeStoreRecord } from '../../../server/types/map-layers'
import { mapLayersApi } from '../../frame/api/server'

export type CourseTreeTiles = { tiles: readonly TreeTileRow[]; stores?: TreeStoreRecord[] }

export function outerLonLatBox(frame: Frame): LonLatBox {
  const { minX, minY, maxX, maxY } = canvasBox(frame.canvasSize, frame.outerCanvasSize)
  const unproject = makeCanvasUnprojector(frame, frame.canvasSize)
  const corners = [minX, maxX].flatMap(x => [minY, maxY].map(y => unproject(x, y)))
  const lons = corners.map(([lon]) => lon)
  const lats = corners.map(([, lat]) => lat)
  return {
    minLon: Math.min(...lons),
    maxLon: Math.max(...lons),
    minLat: Math.min(...lats),
    maxLat: Math.max(...lats),
  }
}

const noBlocks: TreeBlockKey[] = []

/** Nothing until all blocks are there. */
export function useTreeTilesForFrame(
  courseId: string,
  frame: Frame | null | undefined,
): CourseTreeTiles | undefined {
  const blocks = useMemo(() => (frame ? treeBlocksIn(outerLonLatBox(frame)) : noBlocks), [frame])
  const answers = useQueries({
    queries: blocks.map(({ by, bx }) => ({
      queryKey: ['mapLayers', courseId, 'treeBlock', by, bx],
      queryFn: () => mapLayersApi.treeBlock(courseId, by, bx),
      staleTime: Number.POSITIVE_INFINITY,
    })),
    combine: allAnswers,
  })
  return useMemo(() => (answers && answers.length > 0 ? joined(answers) : undefined), [answers])
}

const allAnswers = (results: readonly { data?: TreeBlock }[]) => {
  const answers = results.flatMap(({ data }) => data ?? [])
  return answers.length === results.length ? answers : undefined
}

const rowsOfBlocks = new WeakMap<TreeBlock, TreeTileRow[]>()

function rowsOf(block: TreeBlock): TreeTileRow[] {
  let rows = rowsOfBlocks.get(block)
  if (!rows) rowsOfBlocks.set(block, (rows = block.tiles.flatMap(treeTile)))
  return rows
}

function joined(answers: readonly TreeBlock[]): CourseTreeTiles {
  const tiles = answers.flatMap(rowsOf)
  if (!answers.some(({ stores }) => stores)) return { tiles }
  const stores = new Map<string, TreeStoreRecord>()
  for (const store of answers.flatMap(answer => answer.stores ?? [])) {
    const { minLon, minLat, maxLon, maxLat } = store
    stores.set([minLon, minLat, maxLon, maxLat].join(), store)
  }
  return { tiles, stores: [...stores.values()] }
}
