/** The trees, tree areas and rocks around a course, with a draft's edits applied. */
import { useMemo, useState } from 'react'
import { memoizeLatest } from '../../../../course/basics/memoize-latest'
import { memoizePerRecord } from '../../../../course/basics/memoize-per-record'
import { layerOpsOnly } from '../../../../course/draft/changes/change-keys'
import type { LayerChange } from '../../../../course/draft/changes/draft-change'
import { batchesInForce } from '../../../../course/draft/changes/map-history'
import type { DraftContent } from '../../../../course/draft/content/draft-content'
import { applyRockEdits } from '../../../../course/draft/plants/rock-edits'
import { treeEditsOf } from '../../../../course/draft/plants/tree-tile-edits'
import { canvasBox, isInBox } from '../../../../course/geometry/canvas-geometry'
import type { Frame } from '../../../../course/geometry/frame'
import type { AxisBox, Point, Projector } from '../../../../course/geometry/point'
import { steadyList } from '../../../../course/live/steady-list'
import { datumConverter } from '../../../../course/sources/trace/canvas-datum'
import type { TreeTileRow } from '../../../../course/sources/trees/tree-tile-row'
import type { TreeBlock } from '../../../../server/types/map-layers'
import { useDraft } from '../../../draft/use-draft'
import { useWithSubmitted } from '../../../draft/use-with-submitted'
import type { CourseMapEditor } from '../../map/course-map-editor'
import { treeAreasLayerId } from '../../map/map-step-document'
import { foldTreeAreaOps, treeAreaShapes } from './drawn-tree-areas'
import type { ShownRock } from './plant-scene'
import { rockBox, useRocksQuery } from './rocks-query'
import { useTreeAreas } from './tree-areas-query'
import { removeTreesAt, type TreeSet, treeSetFromTiles } from './tree-set'
import { treeSetEditor } from './tree-set-edits'
import { outerLonLatBox, rowsOfBlock, useTreeBlocks } from './tree-tiles'

/** Tiles of a set in each direction: an edit copies one set, and every look at the map asks them all. */
const tilesOfSet = 2

const setsOfBlock = memoizePerRecord((block: TreeBlock, toCanvas: Projector): TreeSet[] => {
  const groups = new Map<string, TreeTileRow[]>()
  for (const row of rowsOfBlock(block)) {
    const key = [row.tileY, row.tileX].map(place => Math.floor(place / tilesOfSet)).join()
    const rows = groups.get(key)
    if (rows) rows.push(row)
    else groups.set(key, [row])
  }
  return [...groups.values()].map(rows => treeSetFromTiles(rows, toCanvas))
})

const outsideCanvas = memoizePerRecord((set: TreeSet, box: AxisBox) =>
  removeTreesAt(set, (x, y) => isInBox([x, y], box)),
)

/** Plants stand where the built course and the running game have them: they move with the map's data. */
export function plantPlaces(frame: Frame) {
  const { toCanvas, toLonLat } = datumConverter(frame, 'source')
  return {
    toCanvas: (lon: number, lat: number): Point => toCanvas([lon, lat]),
    toLonLat: (x: number, y: number): Point => toLonLat([x, y]),
  }
}

const layerChangesOf = ({ map }: Pick<DraftContent, 'map'>): readonly LayerChange[] =>
  batchesInForce(map).flatMap(layerOpsOnly)

const isAreaEdit = ({ op }: { op: string }) => op.startsWith('area')

export function useCoursePlants(
  courseId: string,
  frame: Frame | null | undefined,
  draft: readonly LayerChange[],
  ownTrees: boolean,
) {
  const place = useMemo(
    () =>
      frame
        ? {
            ...plantPlaces(frame),
            canvas: canvasBox(frame.canvasSize, frame.outerCanvasSize),
            rockBox: rockBox(frame),
            areaBox: outerLonLatBox(frame),
          }
        : null,
    [frame],
  )
  const [{ treeChanges, rockChanges, areaEdits, applyTreeEditsToSets, foldAreas }] = useState(
    () => ({
      treeChanges: steadyList<LayerChange>(),
      rockChanges: steadyList<LayerChange>(),
      areaEdits: steadyList<ReturnType<typeof treeEditsOf>[number]>(),
      applyTreeEditsToSets: treeSetEditor(),
      foldAreas: memoizeLatest(foldTreeAreaOps),
    }),
  )
  const blocks = useTreeBlocks(courseId, frame)
  const treeEdits = treeChanges(draft.filter(({ op }) => op === 'tree'))
  const trees = useMemo(() => {
    if (!place) return []
    const sets = blocks.flatMap(block => setsOfBlock(block, place.toCanvas))
    const shared = ownTrees ? sets.map(set => outsideCanvas(set, place.canvas)) : sets
    return applyTreeEditsToSets(shared, treeEdits, place.toCanvas)
  }, [blocks, place, ownTrees, applyTreeEditsToSets, treeEdits])

  const { data: rockAnswer, dataUpdatedAt: rocksReadAt } = useRocksQuery(courseId, place?.rockBox)
  const changedRocks = useWithSubmitted(useDraft(layerChangesOf), layerChangesOf, rocksReadAt)
  const rockEdits = rockChanges(changedRocks.filter(({ op }) => op === 'rock'))
  const rocks = useMemo(
    () =>
      place
        ? applyRockEdits(rockAnswer?.rocks ?? [], rockEdits).map((rock): ShownRock => {
            const [x, y] = place.toCanvas(rock.lon, rock.lat)
            return { kind: 'rock', x, y, d: rock.diameterM, rock }
          })
        : [],
    [place, rockAnswer, rockEdits],
  )

  const { data: areaAnswer, dataUpdatedAt: areasReadAt } = useTreeAreas(
    courseId,
    place?.areaBox ?? null,
  )
  const changedAreas = useWithSubmitted(useDraft(layerChangesOf), layerChangesOf, areasReadAt)
  const storedAreas = areaAnswer?.areas ?? noAreas
  const areas = foldAreas(storedAreas, areaEdits(treeEditsOf(changedAreas).filter(isAreaEdit)))
  const areaShapes = useMemo(
    () => (place ? treeAreaShapes(areas, place.toCanvas, treeAreasLayerId) : []),
    [areas, place],
  )
  return { place, trees, rocks, storedAreas, areas, areaShapes }
}

const noAreas: never[] = []

/** Of all rocks, also at steps that show none. */
export function useRockCount({ doc, layerChanges }: CourseMapEditor, frame: Frame): number {
  const box = useMemo(() => rockBox(frame), [frame])
  const { data } = useRocksQuery(doc!.courseId, box)
  return useMemo(() => applyRockEdits(data?.rocks ?? [], layerChanges).length, [data, layerChanges])
}
