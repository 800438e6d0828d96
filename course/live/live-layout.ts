/** A course's layout as the running game is given it. */

import { memoizeLatest } from '../basics/memoize-latest'
import { memoizePerRecord } from '../basics/memoize-per-record'
import type {
  DraftChange,
  LayoutAdd,
  ShapeRow,
  ShapeSettingChange,
} from '../draft/changes/draft-change'
import type { Frame } from '../geometry/frame'
import { applyHoleElementMoves, type FurnishedHole } from '../layout/holes/hole-element-moves'
import type { HoleLayout, LayoutDocument, LayoutFeature } from '../layout/layout-document'
import type { PreparedSources } from '../sources/document/prepared-sources'
import { setRingLook } from '../sources/document/shape-provenance'
import type { HoleElementMove, PinDay, PinPosition } from '../sources/golf/hole-element-move'
import { shapeNameKey } from './svg-elements'

const addedKeyStart = 'draft-added-'

/** Names an element that the draft adds by the place of its change among all layout changes. */
export const addedElementKey = (index: number) => `${addedKeyStart}${index}`

export function addedElementIndex(key: string): number | null {
  const index = /^draft-added-(0|[1-9]\d*)$/.exec(key)?.[1]
  return index === undefined ? null : Number(index)
}

export const elementMovesOf = (changes: readonly DraftChange[]): HoleElementMove[] =>
  changes.flatMap((change, index): HoleElementMove[] => {
    switch (change.op) {
      case 'layoutMove':
        return [{ key: change.key, lon: change.to.lon, lat: change.to.lat }]
      case 'layoutRemove':
        return [{ key: change.key, lon: 0, lat: 0, removed: true }]
      case 'layoutAdd':
        return [{ key: addedElementKey(index), ...change.at, added: addedElement(change) }]
      default:
        return []
    }
  })

const addedElement = ({ holeNumber, kind, label, pinDay, pinPosition }: LayoutAdd) => ({
  holeNumber,
  kind,
  ...(label && { label }),
  ...(pinDay && { pinDay: pinDay as PinDay }),
  ...(pinPosition && { pinPosition: pinPosition as PinPosition }),
})

/** The holes of the editor's document with the draft's moves, on its own canvas. */
export const draftHoleLayouts = (
  layouts: readonly HoleLayout[],
  changes: readonly DraftChange[],
  { canvasSize, ...frame }: Frame,
) =>
  applyHoleElementMoves(layouts, elementMovesOf(changes), {
    ...frame,
    canvasSizeMeters: canvasSize,
  })

export function liveLayoutJson(courseId: string, holes: readonly FurnishedHole[]): string {
  const holeLayouts = holes
    .toSorted((a, b) => a.holeNumber - b.holeNumber)
    .map(({ holeNumber, teeBoxes, aimPoint, pins, dropZones }) => ({
      holeNumber,
      teeBoxes,
      aimPoint: aimPoint ?? null,
      pins,
      ...(dropZones?.length && {
        dropZones: dropZones.map(({ id, x, y }) => ({ id: id ?? '', type: 'dropZone', x, y })),
      }),
    }))
  return JSON.stringify({ course: { id: courseId, holeLayouts } })
}

const renamed = memoizePerRecord((shape: LayoutFeature, name: string) => ({ ...shape, name }))

const storedNames = memoizePerRecord((stored: readonly Pick<LayoutFeature, 'id' | 'name'>[]) => ({
  byId: new Map(stored.map(({ id, name }) => [id, name])),
  all: new Set(stored.map(({ name }) => name)),
}))

/**
 * The game tells shapes apart by their names, and knows those of the stored course: a shape keeps
 * its stored name, and a new one takes a name that is free.
 */
export const withLiveNames = memoizeLatest(nameForTheGame)

function nameForTheGame(
  features: readonly LayoutFeature[],
  stored: readonly Pick<LayoutFeature, 'id' | 'name'>[],
): LayoutFeature[] {
  const { byId, all } = storedNames(stored)
  const taken = new Set<string>()
  let count = 0
  const freeName = (name: string) => {
    let free = name
    while (all.has(free) || taken.has(free)) free = `${name}_live${++count}`
    taken.add(free)
    return free
  }
  return features
    .filter(({ notPlayed }) => !notPlayed)
    .map(shape => {
      const name = byId.get(shape.id) ?? freeName(shape.name)
      return name === shape.name ? shape : renamed(shape, name)
    })
}

const savedShapings = memoizePerRecord(
  (lists: PreparedSources['pointLists']) =>
    new Map(lists.flatMap(({ id, look }) => (look?.shaping ? [[id, look.shaping]] : []))),
)

const shaped = memoizePerRecord((shape: LayoutFeature, shaping: unknown) => ({
  ...shape,
  points: setRingLook([...shape.points], { shaping }),
}))

/**
 * What the game once set on single shapes is saved with their outlines. The layout is drawn along
 * curves of its own, which don't know of it.
 */
export const withSavedShaping = memoizeLatest(
  (
    features: LayoutFeature[],
    drawnFrom: LayoutDocument['sources'],
    { pointLists }: PreparedSources,
  ) => {
    const shapings = savedShapings(pointLists)
    if (shapings.size === 0) return features
    return features.map(shape => {
      const shaping = shapings.get(drawnFrom.get(shape.id)?.pointsId ?? '')
      return shaping ? shaped(shape, shaping) : shape
    })
  },
)

export const shapeRowKey = ({ table, id, ref }: ShapeRow) =>
  `${table}:${id ? id.toLowerCase() : (ref ?? '')}`

/** What the draft sets on single shapes; nothing when there is no such setting. */
export function shapeSettingsJson(
  features: readonly LayoutFeature[],
  changes: readonly ShapeSettingChange[],
  rowOf: (featureId: string) => ShapeRow | null,
): string | null {
  if (changes.length === 0) return null
  const byRow = new Map<string, Record<string, string>>()
  for (const { row, attribute, value } of changes) {
    const key = shapeRowKey(row)
    byRow.set(key, { ...byRow.get(key), [attribute]: value })
  }
  const shapes = new Map<string, Record<string, string>>()
  for (const { id, name } of features) {
    const row = rowOf(id)
    const settings = row && byRow.get(shapeRowKey(row))
    if (settings) shapes.set(shapeNameKey(name), { ...shapes.get(shapeNameKey(name)), ...settings })
  }
  return shapes.size > 0 ? JSON.stringify({ version: 1, shapes: Object.fromEntries(shapes) }) : null
}
