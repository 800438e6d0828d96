/** Moves prepared sources onto another canvas, or to another alignment with the map. */
import { canvasBox } from './canvas-geometry'
import { makeCanvasProjector, makeCanvasUnprojector, sameFrame } from './canvas-projection'
import type { CurveRecord, Frame, PointList, PreparedSources, SourceUnit } from './document'
import { isPair, isPlainObject, type JsonRecord, mapRecord } from './json-value'
import type { Point } from './point'

type Transform = (point: Point) => Point

/** Entries that come from the player or the ground, and so never follow the map's offset. */
export type PlayerIds = { pointLists: ReadonlySet<string>; units: ReadonlySet<string> }

const slotsWithPoint = new Set<string>([
  'osmCtx.osmTreePoints',
  'osmCtx.landmarks',
  'canopyTreePoints',
])

export function frameTransforms(from: Frame, to: Frame): { osm: Transform; player: Transform } {
  const unproject = makeCanvasUnprojector(from, from.canvasSize)
  const projectShifted = makeCanvasProjector(to, to.canvasSize, to.osmShiftMeters)
  const projectPlain = makeCanvasProjector(to, to.canvasSize)
  const shift = from.osmShiftMeters ?? { x: 0, y: 0 }
  const sameGround = sameFrame({ ...from, osmShiftMeters: null }, { ...to, osmShiftMeters: null })
  return {
    // The shift was added to x and taken from y.
    osm: ([x, y]) => projectShifted(...unproject(x - shift.x, y + shift.y)),
    player: sameGround ? point => point : ([x, y]) => projectPlain(...unproject(x, y)),
  }
}

export function reframePreparedSources(
  sources: PreparedSources,
  from: Frame,
  to: Frame,
  playerIds: PlayerIds,
): PreparedSources {
  if (sameFrame(from, to)) return sources
  const { osm, player } = frameTransforms(from, to)
  const clipBounds = canvasBox(to.canvasSize, to.outerCanvasSize, 2)
  return {
    ...sources,
    context: withClipBounds(sources.context, clipBounds),
    units: sources.units.map(unit => moveUnit(unit, playerIds.units.has(unit.id) ? player : osm)),
    pointLists: sources.pointLists.map(list =>
      movePointList(list, playerIds.pointLists.has(list.id) ? player : osm),
    ),
  }
}

/** Most units hold their points in point lists; these few hold coordinates themselves. */
function moveUnit(unit: SourceUnit, move: Transform): SourceUnit {
  const { slot, value } = unit
  if (slot === 'osmGolf.pins') return isPair(value) ? { ...unit, value: move(value) } : unit
  if (!isPlainObject(value)) return unit
  if (slotsWithPoint.has(slot) && isPair(value.point)) {
    return { ...unit, value: { ...value, point: move(value.point) } }
  }
  if (slot === 'osmCtx.waterwayLines' && Array.isArray(value.widthSamples)) {
    const widthSamples = value.widthSamples.map(([x, y, width]) => [...move([x, y]), width])
    return { ...unit, value: { ...value, widthSamples } }
  }
  return unit
}

function movePointList(list: PointList, move: Transform): PointList {
  const { curve, water } = list
  return {
    ...list,
    points: list.points.map(move),
    ...(curve && { curve: moveCurve(curve, move) }),
    // The shore finds its nodes by their coordinates.
    ...(water?.stretches && {
      water: {
        ...water,
        stretches: water.stretches.map(stretch => ({ ...stretch, at: move(stretch.at) })),
      },
    }),
  }
}

function moveCurve(curve: CurveRecord, move: Transform): CurveRecord {
  if (!curve.bezierControls) return curve
  return { ...curve, bezierControls: curve.bezierControls.map(controls => controls.map(move)) }
}

function withClipBounds(context: JsonRecord, clipBounds: object): JsonRecord {
  return mapRecord(context, (value, key) => {
    if (!isPlainObject(value)) return value
    return key === 'clipBounds' ? { ...clipBounds } : withClipBounds(value, clipBounds)
  })
}
