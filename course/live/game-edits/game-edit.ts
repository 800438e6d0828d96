/**
 * An edit that a player made in the running game, as the game reports it. Its places are those of
 * the package that the game has: in canvas metres, or in the game's own centimetres, whose axes both
 * run the other way.
 */
import { isPlace } from '../../catalogs/json-value'
import type { CanvasShift } from '../../geometry/canvas-projection'
import type { Frame } from '../../geometry/frame'
import type { Point, Ring } from '../../geometry/point'
import { type CanvasDatum, datumConverter } from '../../sources/trace/canvas-datum'
import type { LiveProjection } from '../live-payload'

export type GameEdit = { seq: number; kind: string; [field: string]: unknown }

/** Said of an edit that lacks something it must have. */
export class UnreadableGameEdit extends Error {
  override name = 'UnreadableGameEdit'
}

export type GameEditErrorCode =
  'unknown_house_mesh' | 'unknown_house_scheme' | 'house_mesh_wrong_type' | 'house_not_found'

/** Why a building can't have the model or colour that it was given in the game. */
export class GameEditError extends Error {
  override name = 'GameEditError'

  constructor(
    readonly code: GameEditErrorCode,
    message: string,
  ) {
    super(message)
  }
}

/** In metres. A place beyond has no longitude, and no page could show a draft with it again. */
const farthest = 100_000

function placeWithin(value: unknown, most: number): Point | null {
  const place = Array.isArray(value) ? value.slice(0, 2) : value
  return isPlace(place) && place.every(number => Math.abs(number) <= most) ? place : null
}

/** The first two of the game's three coordinates; null for a place that is nowhere near a course. */
export const gamePlace = (value: unknown): Point | null => placeWithin(value, farthest * 100)

/** Of a place that the game tells in canvas metres. */
export function canvasPlace(value: unknown): Point {
  const place = placeWithin(value, farthest)
  if (!place) throw new UnreadableGameEdit('a place is missing')
  return place
}

export function placeOf(value: unknown): Point {
  const place = gamePlace(value)
  if (!place) throw new UnreadableGameEdit('a place is missing')
  return place
}

export function placesOf(value: unknown): Ring {
  if (!Array.isArray(value)) throw new UnreadableGameEdit('a line is missing')
  return value.map(placeOf)
}

export const textOf = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' ? value : null

export const numberOf = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

export function neededNumber(value: unknown): number {
  const number = numberOf(value)
  if (number === null) throw new UnreadableGameEdit('a number is missing')
  return number
}

/** What the draft calls an area of trees that was drawn in the game. */
export const gameAreaRef = (ref: string) => (ref.startsWith('new:') ? ref : `new:gamearea:${ref}`)

export function gameAreaId(id: unknown): string {
  const text = textOf(id)
  if (!text) throw new UnreadableGameEdit('an area is missing')
  return /^[\da-f-]{36}$/i.test(text) ? text : gameAreaRef(text)
}

export const packageFrameOf = ({
  center,
  canvasSizeMeters,
  outerCanvasSizeMeters,
  outputCrs,
  osmShiftMeters = null,
}: LiveProjection): Frame => ({
  center,
  canvasSize: canvasSizeMeters,
  outerCanvasSize: outerCanvasSizeMeters ?? canvasSizeMeters,
  outputCrs,
  osmShiftMeters: osmShiftMeters as CanvasShift | null,
})

export const gameToCanvas = ([x, y]: Point, canvasSize: number): Point => [
  canvasSize - x / 100,
  canvasSize - y / 100,
]

export const canvasToGame = ([x, y]: Point, canvasSize: number): Point => [
  (canvasSize - x) * 100,
  (canvasSize - y) * 100,
]

/** From the game to longitude and latitude, and on to the canvas that the studio edits. */
export function gamePlaces(projection: LiveProjection, editor: Frame | null) {
  const packageFrame = packageFrameOf(projection)
  const converters = {
    source: datumConverter(packageFrame, 'source'),
    ground: datumConverter(packageFrame, 'ground'),
  }
  const toLonLat = (place: Point, datum: CanvasDatum) =>
    converters[datum].toLonLat(gameToCanvas(place, packageFrame.canvasSize))
  return {
    toLonLat,
    canvasToLonLat: converters.ground.toLonLat,
    toEditor(datum: CanvasDatum) {
      const { toCanvas } = datumConverter(editor!, datum)
      return (place: Point) => toCanvas(toLonLat(place, datum))
    },
  }
}
