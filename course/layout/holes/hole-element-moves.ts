/*
 * Applies a list of moves to the hole layouts in two passes. The first goes through the existing
 * elements, drops or shifts those whose key a move names, and notes the keys of the shifted ones.
 * The second adds elements for moves that were not used up that way, and creates holes where
 * needed. Keys come from the same functions that index the anchors, so a move finds its element
 * just when both agree on the key.
 */
import type { HoleElementMove } from '../../sources/golf/hole-element-move'
import { type CourseProjection, canvasProjectorOf } from '../../sources/trace/canvas-datum'
import type { HoleLayout } from '../layout-document'
import { aimPointKey, pinKey, teeBoxKey } from './hole-anchors'

/** A hole that exists only through added elements has no par or handicap index yet. */
export type FurnishedHole = Omit<HoleLayout, 'par' | 'handicapIndex'> &
  Partial<Pick<HoleLayout, 'par' | 'handicapIndex'>>

/**
 * Moves, removes and adds single hole elements. Frozen holes lose their own elements and
 * keep only added ones. The given layouts stay as they are.
 */
export function applyHoleElementMoves<T extends FurnishedHole>(
  layouts: readonly T[],
  moves: readonly HoleElementMove[],
  projection: CourseProjection,
  frozenHoles: readonly number[] = [],
): readonly (T | FurnishedHole)[] {
  if (moves.length === 0 && frozenHoles.length === 0) return layouts

  // The last move for a key decides where an existing element goes, but a removal anywhere in the
  // list wins over it, since `removed` is checked first.
  const movesByKey = new Map(moves.map(move => [move.key, move]))
  const removed = new Set(moves.filter(move => move.removed).map(move => move.key))
  const used = new Set<string>()
  const project = canvasProjectorOf(projection, false)
  const positionOf = ({ lon, lat }: HoleElementMove) => {
    const [x, y] = project(lon, lat)
    return { x, y }
  }
  const moveElement = <E extends { x: number; y: number }>(element: E, key: string): E[] => {
    if (removed.has(key)) return []
    const move = movesByKey.get(key)
    if (!move) return [element]
    used.add(key)
    return [{ ...element, ...positionOf(move) }]
  }

  const holes = layouts.map((layout): FurnishedHole => {
    const { holeNumber: hole, teeBoxes, aimPoint, pins } = layout
    if (frozenHoles.includes(hole)) {
      // The keys of these elements are not marked as used, so an added move with the same key
      // still puts its element into the frozen hole.
      return { ...layout, teeBoxes: [], aimPoint: null, pins: [], dropZones: [] }
    }
    return {
      ...layout,
      teeBoxes: (teeBoxes ?? []).flatMap(tee => moveElement(tee, teeBoxKey(hole, tee))),
      aimPoint: (aimPoint && moveElement(aimPoint, aimPointKey(hole))[0]) ?? null,
      pins: (pins ?? []).flatMap(pin => moveElement(pin, pinKey(hole, pin))),
    }
  })

  for (const move of moves) {
    // A used key means that the element was there and has been moved; adding it again would double
    // it.
    if (!move.added || move.removed || used.has(move.key)) continue
    const { holeNumber } = move.added
    let index = holes.findIndex(hole => hole.holeNumber === holeNumber)
    if (index < 0) {
      index = holes.length
      holes.push({ holeNumber, teeBoxes: [], aimPoint: null, pins: [] })
    }
    holes[index] = withElement(holes[index]!, move.key, move.added, positionOf(move))
  }
  // Sorting in place changes just the array that map made, so the given layouts keep their order.
  return holes.sort((a, b) => a.holeNumber - b.holeNumber)
}

/**
 * Returns a copy of the hole with the element in it. The move's key becomes the element's id. A
 * hole has one aim point, so an added one replaces it, while the other kinds are appended.
 */
function withElement(
  hole: FurnishedHole,
  id: string,
  { kind, label, pinDay, pinPosition, target }: NonNullable<HoleElementMove['added']>,
  position: { x: number; y: number },
): FurnishedHole {
  const named = { ...position, ...(label && { label }) }
  switch (kind) {
    case 'dropZone':
      return {
        ...hole,
        dropZones: [...(hole.dropZones ?? []), { id, type: 'dropZone', ...position }],
      }
    case 'teeBox':
      return {
        ...hole,
        teeBoxes: [...hole.teeBoxes, { id, type: 'teeBox', ...named, ...(target && { target }) }],
      }
    case 'aimPoint':
      return { ...hole, aimPoint: { id, type: 'aimPoint', ...named } }
    default: {
      const flag = { ...(pinDay && { pinDay }), ...(pinPosition && { pinPosition }) }
      return { ...hole, pins: [...hole.pins, { id, type: 'pin', ...named, ...flag }] }
    }
  }
}
