/** The areas that are filled with trees, as the map editor shows and reshapes them. */

import { memoizePerRecord } from '../../../../course/basics/memoize-per-record'
import type { TreeEdit } from '../../../../course/draft/changes/draft-change'
import {
  boxesMeet,
  closeRing,
  openRing,
  ringBounds,
} from '../../../../course/geometry/canvas-geometry'
import type { Point, Projector, Ring } from '../../../../course/geometry/point'
import { pointInRing } from '../../../../course/geometry/point-in-ring'
import { distanceToRing } from '../../../../course/geometry/pole-of-inaccessibility'
import {
  differencePolygons,
  intersectPolygons,
} from '../../../../course/geometry/polygon-operations'
import type { LayoutFeature } from '../../../../course/layout/layout-document'
import type { TreeArea } from '../../../../server/types/map-layers'

export const defaultAreaSpacingM = 7

/** Of a centimetre. */
const stepsPerDegree = 1e7

const prefix = 'tree-area:'

export const treeAreaShapeId = (areaId: string, polygon: number) => `${prefix}${areaId}:${polygon}`
export const isTreeAreaShapeId = (id: string) => id.startsWith(prefix)

export function parseTreeAreaShapeId(id: string): { areaId: string; polygon: number } {
  const end = id.lastIndexOf(':')
  return { areaId: id.slice(prefix.length, end), polygon: Number(id.slice(end + 1)) }
}

export function areaOfShape(areas: readonly TreeArea[], shapeId: string): TreeArea | undefined {
  if (!isTreeAreaShapeId(shapeId)) return undefined
  const { areaId } = parseTreeAreaShapeId(shapeId)
  return areas.find(({ id }) => id === areaId)
}

/** What players read for each outline: its area's title, or its place among the outlines. */
export function treeAreaNames(
  areas: readonly TreeArea[],
  shapes: readonly Pick<LayoutFeature, 'id'>[],
): Map<string, string> {
  return new Map(
    shapes.map(({ id }, index) => [id, areaOfShape(areas, id)?.title ?? `Tree area ${index + 1}`]),
  )
}

/** An area's shapes stay the same ones while the area does. */
const shapesOfArea = memoizePerRecord(
  ({ id, polygons }: TreeArea, toCanvas: Projector, layerId: string): LayoutFeature[] =>
    polygons.flatMap(([outer], index) =>
      outer
        ? [
            {
              id: treeAreaShapeId(id, index),
              name: `Tree area ${index + 1}`,
              surface: 'trees',
              color: '#2f7d32',
              renderType: 'polygon' as const,
              points: openRing(outer).map(([lon, lat]) => toCanvas(lon, lat)),
              visible: true,
              layerId,
              curveEnabled: false,
              curveTension: 0.3,
              curveSegments: 6,
            },
          ]
        : [],
    ),
)

export const treeAreaShapes = (areas: readonly TreeArea[], toCanvas: Projector, layerId: string) =>
  areas.flatMap(area => shapesOfArea(area, toCanvas, layerId))

export const treeAreaOrigin = ({ source }: Pick<TreeArea, 'source'>) =>
  source === 'osm' ? 'OpenStreetMap' : 'Drawn in Greenloft'

export const areaSpacing = (
  { spacingM, measuredSpacingM }: Pick<TreeArea, 'spacingM' | 'measuredSpacingM'>,
  otherwise = defaultAreaSpacingM,
): number => spacingM ?? measuredSpacingM ?? otherwise

export type AreaReshaping = { reshaped: ReadonlyMap<number, Ring>; removed: ReadonlySet<number> }

/** `others` keep the trees within them: a copy lies on the area that it was made from. */
export function areaEditFromShapes(
  area: TreeArea,
  { reshaped, removed }: AreaReshaping,
  others: readonly TreeArea[],
): Extract<TreeEdit, { op: 'area' | 'areaRemove' }> {
  const { id: areaId, mix } = area
  const kept = others.flatMap(({ polygons }) => polygons).filter(isNear(area.polygons))
  const isShared =
    kept.length > 0 && intersectPolygons(area.polygons, kept, stepsPerDegree).length > 0
  const was = isShared ? differencePolygons(area.polygons, kept, stepsPerDegree) : area.polygons
  const polygons = area.polygons.flatMap((rings, index) => {
    if (removed.has(index)) return []
    const outer = reshaped.get(index)
    return [outer ? [outer, ...rings.slice(1)] : rings]
  })
  return polygons.length > 0
    ? { op: 'area', areaId, polygons, was, spacingM: areaSpacing(area), mix }
    : { op: 'areaRemove', areaId, was }
}

const boxOf = memoizePerRecord((outer: Ring) => ringBounds(outer))

/** A course has hundreds of areas, and most lie far off. */
const isNear = (polygons: TreeArea['polygons']) => {
  const boxes = polygons.flatMap(([outer]) => (outer ? [boxOf(outer)] : []))
  return ([outer]: TreeArea['polygons'][number]) =>
    !!outer && boxes.some(box => boxesMeet(box, boxOf(outer)))
}

/** The areas as edits leave them; those that no edit is about stay the same records. */
export function foldTreeAreaOps(
  areas: readonly TreeArea[],
  edits: readonly TreeEdit[],
): TreeArea[] {
  const byId = new Map(areas.map(area => [area.id, area]))
  for (const edit of edits) {
    if (edit.op === 'areaRemove') byId.delete(edit.areaId)
    else if (edit.op === 'areaTitle') {
      const area = byId.get(edit.areaId)
      if (area) byId.set(area.id, { ...area, title: edit.title })
    } else if (edit.op === 'area') {
      const id = edit.areaId ?? edit.ref
      if (!id) continue
      // One that was deleted meanwhile comes back where it was.
      const before = byId.get(id) ?? {
        polygons: edit.was ?? [],
        measuredSpacingM: null,
        source: 'player',
        title: null,
      }
      const polygons = edit.polygons ?? before.polygons
      byId.set(id, { ...before, id, polygons, spacingM: edit.spacingM ?? null, mix: edit.mix })
    }
  }
  return [...byId.values()]
}

type Outline = Pick<LayoutFeature, 'id' | 'points'>

export const distanceToAreaOutlines = (shapes: readonly Outline[], x: number, y: number): number =>
  shapes.reduce(
    (least, { points }) => Math.min(least, distanceToRing([x, y], points)),
    Number.POSITIVE_INFINITY,
  )

/** The shape of a tree area that a place lies in. */
export const treeAreaShapeAt = <Shape extends Outline>(
  shapes: readonly Shape[],
  x: number,
  y: number,
): Shape | undefined =>
  shapes.find(({ points }) => points.length >= 3 && pointInRing([x, y], points))

/** As areas are stored: closed, in degrees. */
export const lonLatRing = (
  points: readonly Point[],
  toLonLat: (x: number, y: number) => Point,
): Ring => closeRing(points.map(([x, y]) => toLonLat(x, y)))
