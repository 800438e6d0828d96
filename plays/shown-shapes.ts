/** The shapes of a course's map, as a player sees them there. */

import { byId } from '../course/basics/by-id'
import { memoizePerRecord } from '../course/basics/memoize-per-record'
import { isGroundSetting } from '../course/catalogs/surfaces/ground-settings'
import type { LayerChange } from '../course/draft/changes/draft-change'
import { ownName } from '../course/draft/shapes/own-settings'
import { applyWaterStretchEdits, waterStretchEditsById } from '../course/draft/shapes/water-edits'
import { ringCentroid } from '../course/geometry/canvas-geometry'
import type { Frame } from '../course/geometry/frame'
import type { Point } from '../course/geometry/point'
import { pointInRing } from '../course/geometry/point-in-ring'
import type { LayoutDocument, LayoutFeature } from '../course/layout/layout-document'
import { halfWidths } from '../course/layout/lines/half-widths'
import type { PreparedSources, WaterRecord } from '../course/sources/document/prepared-sources'
import { datumConverter } from '../course/sources/trace/canvas-datum'
import { cubicPoint, isClosed, isPair } from '../ui/editor/bezier/bezier-controls'
import { toBezierFeature } from '../ui/editor/bezier/to-bezier-feature'
import { effectiveLooks } from '../ui/studio/look/ground-setting-edits'
import { edgeAtNode } from '../ui/studio/look/water-body'
import { bridgedRoad } from './played-course'
import { anything, placeless, type Thing } from './shown'

type Place = (point: Readonly<Point>) => Point

/** A footprint that was moved has another canvas: places are told on the first. */
export const placeOnFirst = memoizePerRecord((frame: Frame, first: Frame): Place => {
  if (frame.center.join() === first.center.join()) return point => point as Point
  const [{ toLonLat }, { toCanvas }] = [
    datumConverter(frame, 'ground'),
    datumConverter(first, 'ground'),
  ]
  return point => toCanvas(toLonLat(point))
})

export const bendsOf = (shape: LayoutFeature): Point[] => {
  const { points, bezierControls = [] } = toBezierFeature(shape)
  return bezierControls.flatMap((pair, index) => {
    const [from, to] = [points[index]!, points[(index + 1) % points.length]!]
    return isPair(pair)
      ? [0.25, 0.5, 0.75].map(t => cubicPoint(from, pair, to, t))
      : [from, from, from]
  })
}

/** All that a shape is, but for its names, its place, and what the editor draws it with. */
export function factsOf(shape: LayoutFeature) {
  const { id, name, color, points, visible, layerId, opacity, madeOf, ...more } = shape
  const {
    surface,
    renderType,
    pointRadius,
    lineCap,
    desertGround,
    plantCover,
    rockCover,
    outOfBoundsMode = 'outer',
    curveEnabled,
    curveMode,
    curveTension,
    curveSegments,
    bezierControls,
    nodeTypes,
    ...rest
  } = more
  const {
    osmTags = {},
    osmRef,
    widthSamples,
    widthSetSamples,
    hazardKey,
    digProfile,
    buildingRow,
    landmarkRow,
    ...facts
  } = rest
  const { yaw, scale, type, 'teskgolf:library_object': object, 'roof:shape': roof } = osmTags
  const { height, 'roof:angle': pitch, 'roof:direction': ridge } = osmTags
  // Set or measured, a stream is as wide.
  const widths =
    surface === 'river' && renderType === 'line'
      ? halfWidths(points, shape).map((half, node) => [
          `width at node ${node}`,
          Math.round(half * 4) / 2,
        ])
      : []
  const cover = surface === 'desert' ? { desertGround, plantCover, rockCover } : {}
  return {
    ...facts,
    ...cover,
    outOfBoundsMode,
    ...Object.fromEntries(widths),
    yaw,
    scale,
    type,
    object,
    roof,
    height,
    pitch,
    ridge,
  }
}

const outlineOf = ({ sources }: LayoutDocument, { id }: LayoutFeature) => {
  const source = sources.get(id)
  return source?.editable && !source.derived ? (source.pointsId ?? id) : undefined
}

/** A placed object gets another id whenever it is changed. */
export const keyOf = (layout: LayoutDocument, shape: LayoutFeature) =>
  shape.osmTags?.key ?? outlineOf(layout, shape) ?? shape.id

const thingOf = memoizePerRecord(
  (
    shape: LayoutFeature,
    place: Place,
    key: string,
    outline?: string,
    name?: string,
    look?: object,
    shores?: string,
  ): Thing => {
    const kind = `${shape.surface} ${shape.renderType ?? 'polygon'}`
    const ofSides =
      shores?.split('/').map((edge, side) => [`shore ${side || 'all round'}`, edge]) ?? []
    return {
      key,
      kind: outline ? kind : `derived ${kind}`,
      points: shape.points.map(place),
      isClosed: isClosed(shape),
      bends: bendsOf(shape).map(place),
      facts: { ...factsOf(shape), look, name, ...Object.fromEntries(ofSides) },
    }
  },
)

/** What meets a water all round, and where that is something else, on both sides of each node. */
const shoresOf = ({ edgeType, ...water }: WaterRecord, { points }: LayoutFeature) =>
  [
    edgeType,
    ...points.flatMap(at => ([0, 1] as const).map(side => edgeAtNode(water, at, side))),
  ].join('/')

export function shownShapes(
  layout: LayoutDocument,
  sources: PreparedSources,
  place: Place,
  changes: readonly LayerChange[],
): Thing[] {
  const looks = effectiveLooks(sources)
  const edits = waterStretchEditsById(changes)
  const lists = byId(applyWaterStretchEdits(sources, edits).pointLists)
  const lakes = layout.features.filter(({ surface }) => surface === 'lake')
  const shown = layout.features.filter(shape => {
    const { osmRef, surface, points, renderType } = shape
    if (osmRef === bridgedRoad) return surface === 'bridge'
    // Houses in water are taken for mistakes of the map, and other things there aren't.
    if (surface !== 'houses' || renderType === 'point') return true
    return !lakes.some(lake => pointInRing(ringCentroid(points), lake.points))
  })
  const settings = new Map<string, unknown>()
  for (const { value: one } of sources.units) {
    if (!isGroundSetting(one) || one.shape) continue
    // Two players may both have been the first to set it: nobody could tell whose holds.
    settings.set(one.key, settings.has(one.key) ? anything : one.value)
  }
  const things = shown.map(shape => {
    const source = layout.sources.get(shape.id)
    const look = shape.surface === 'sand' ? looks.get(source?.pointsId ?? '') : undefined
    const [key, outline] = [keyOf(layout, shape), outlineOf(layout, shape)]
    const name = ownName(layout, sources, shape.id)
    const water = lists.get(source?.pointsId ?? '')?.water
    return thingOf(shape, place, key, outline, name, look, water && shoresOf(water, shape))
  })
  const ground = Array.from(settings, ([key, value]) => placeless(`the ground's ${key}`, { value }))
  return [...ground, ...things]
}
