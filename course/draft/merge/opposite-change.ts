/**
 * Makes the change that takes a published one back, and has later changes of the same thing start from the
 * published one.
 */

import type {
  NewPointList,
  PreparedSources,
  SourceEdit,
} from '../../sources/document/prepared-sources'
import { pointListRefsOf } from '../../sources/document/source-refs'
import { withoutRow } from '../../sources/map/water-tags'
import type { DraftChange, LayoutMove, LayoutRetag } from '../changes/draft-change'
import { layoutElementKey } from '../changes/layout-ops'
import { emptyHole } from './joined-change'

type Valued = Record<string, unknown>

/** Where each kind has its value. One that has several has them in `from`, too. */
const valuesOf: Partial<Record<DraftChange['op'], string | readonly string[]>> = {
  field: 'value',
  look: 'value',
  surveyOffset: 'offset',
  canopyOffset: 'offset',
  overlayOffset: 'offset',
  water: 'value',
  waterStretch: 'edge',
  groundBlock: 'deltasCm',
  shapeSetting: 'value',
  canvas: ['centerLat', 'centerLon', 'innerMeters', 'outerMeters', 'widthMeters', 'lengthMeters'],
  surroundings: ['mode', 'outerMeters', 'horizonMeters'],
}

/** What stands for "as if it had never been set", where the kind has such a value. */
const unset: Partial<Record<DraftChange['op'], unknown>> = {
  field: null,
  look: '',
  surveyOffset: { x: 0, y: 0 },
  canopyOffset: { x: 0, y: 0 },
  overlayOffset: { x: 0, y: 0 },
  waterStretch: null,
  groundBlock: [],
}

function publishedValue(change: DraftChange): unknown {
  const names = valuesOf[change.op]
  const record = change as Valued
  if (typeof names === 'string') return record[names] ?? null
  return Object.fromEntries((names ?? []).map(name => [name, record[name] ?? null]))
}

/** A later change of the same thing, once the published one is part of the course. */
export function rebaseOnPublished(change: DraftChange, published: DraftChange): DraftChange {
  if (change.op === 'layoutMove' && published.op === 'layoutMove') {
    return { ...change, from: published.to }
  }
  if (change.op === 'addTee' && published.op === 'addTee') {
    return { ...change, published: { ...published, published: undefined } }
  }
  // The player may have changed the other cells since, in another window.
  if (change.op === 'addYardages' && published.op === 'addYardages') {
    const { yardages, pars } = change
    return {
      ...change,
      yardages: cellsSince(yardages, published.yardages),
      ...(pars && { pars: cellsSince(pars, published.pars) }),
    }
  }
  if (change.op === 'addHoles' && published.op === 'addHoles') {
    const before = new Map(published.holes.map(hole => [hole.number, hole]))
    const holes = change.holes.map(({ number, ...cells }) => ({
      ...emptyHole,
      ...cellsSince(cells, before.get(number)),
      number,
    }))
    return { ...change, holes }
  }
  return valuesOf[change.op] && change.op === published.op
    ? ({ ...change, from: publishedValue(published) } as DraftChange)
    : change
}

const cellsSince = <Cells extends object>(cells: Cells, before: Partial<Cells> = {}) =>
  Object.fromEntries(
    Object.entries(cells).filter(([cell, value]) => before[cell as keyof Cells] !== value),
  )

/** Null where nothing that a player can draw or set would do it. */
export function oppositeOf(change: DraftChange): DraftChange | null {
  switch (change.op) {
    case 'addTee':
      return { op: 'removeTee', name: change.name }
    case 'layoutAdd': {
      const key = layoutElementKey(change)
      return key === null ? null : { op: 'layoutRemove', key }
    }
    case 'layoutMove':
      return change.from ? oppositeMove(change, change.from) : null
    case 'layoutRetag':
      return change.from ? oppositeRetag(change, change.from) : null
    default:
      return oppositeValue(change)
  }
}

function oppositeMove(move: LayoutMove, to: NonNullable<LayoutMove['from']>): LayoutMove {
  const { retag, ...moved } = move
  const back = retag?.from && { ...retag.from, from: { ...retag, from: undefined } }
  return { ...moved, to, from: move.to, ...(back && { retag: back as LayoutMove['retag'] }) }
}

function oppositeRetag(retag: LayoutRetag, from: NonNullable<LayoutRetag['from']>): LayoutRetag {
  const { pinDay = null, pinPosition = null, target = null } = retag
  const now = { pinDay, pinPosition, ...('target' in from && { target }) }
  return { op: 'layoutRetag', key: retag.key, ...from, from: now } as LayoutRetag
}

function oppositeValue(change: DraftChange): DraftChange | null {
  const names = valuesOf[change.op]
  if (!names) return null
  const { from } = change as Valued
  const now = { from: publishedValue(change) }
  if (typeof names === 'string') {
    const before = from ?? unset[change.op]
    return before === undefined ? null : ({ ...change, [names]: before, ...now } as DraftChange)
  }
  const before = (from ?? {}) as Valued
  const isKnown = (before[names[0]!] ?? null) !== null
  return isKnown ? ({ ...change, ...before, ...now } as DraftChange) : null
}

/**
 * What takes each edit of the map back again, as long as the shapes go by the same ids: null for a
 * shape that the server will have named anew.
 */
export function oppositeEdits(
  sources: PreparedSources,
  edits: readonly SourceEdit[],
): (SourceEdit | null)[] {
  const units = new Map(sources.units.map(unit => [unit.id, unit]))
  const lists = new Map(sources.pointLists.map(list => [list.id, list]))
  return edits.map((edit): SourceEdit | null => {
    switch (edit.op) {
      case 'points': {
        const list = lists.get(edit.pointsId)
        if (!list) return null
        const { curve: _, ...others } = list
        lists.set(list.id, {
          ...others,
          points: edit.points,
          ...(edit.curve && { curve: edit.curve }),
        })
        const { points, curve } = list
        return { op: 'points', pointsId: list.id, points, ...(curve && { curve }) }
      }
      case 'unit': {
        const unit = units.get(edit.unitId)
        if (!unit) return null
        units.set(unit.id, { ...unit, value: edit.value })
        return { op: 'unit', unitId: unit.id, value: unit.value }
      }
      case 'remove': {
        const unit = units.get(edit.unitId)
        if (!unit) return null
        units.delete(unit.id)
        const { id: unitId, slot, value } = unit
        const pointLists = pointListRefsOf(value).flatMap((id): NewPointList[] => {
          const list = lists.get(id)
          if (!list) return []
          const { points, curve, water } = list
          return [
            { id, points, ...(curve && { curve }), ...(water && { water: withoutRow(water) }) },
          ]
        })
        return { op: 'add', unitId, slot, value, pointLists }
      }
      default:
        return null
    }
  })
}
