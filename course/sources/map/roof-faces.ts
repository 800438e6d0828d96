/** Roofs measured face by face: read from a building's tag, written into the layout drawing. */

import { parseJson } from '../../catalogs/json-value'
import type { Point, Projector } from '../../geometry/point'
import type { RoofFace } from './map-context'

const mostFaces = 64
const greatestHeightM = 400

/** The faces in longitude and latitude; one bad vertex voids them all. */
export function readRoofFaces(text: string | undefined): RoofFace[] | undefined {
  const faces = parseJson(text)
  if (!Array.isArray(faces) || faces.length === 0 || faces.length > mostFaces) return undefined
  if (!faces.every(isFace)) return undefined
  return faces.map(face => ({
    points: face.map(([lon, lat]): Point => [lon, lat]),
    heights: face.map(([, , height]) => height),
  }))
}

type Vertex = [lon: number, lat: number, height: number]

const isFace = (face: unknown): face is Vertex[] =>
  Array.isArray(face) && face.length >= 3 && face.every(isVertex)

function isVertex(vertex: unknown): vertex is Vertex {
  if (!Array.isArray(vertex) || vertex.length !== 3 || !vertex.every(Number.isFinite)) return false
  const [lon, lat, height] = vertex as Vertex
  return Math.abs(lon) <= 180 && Math.abs(lat) <= 90 && height >= 0 && height <= greatestHeightM
}

/** Always new lists, also for faces that several rings share. */
export function projectRoofFaces(
  faces: readonly RoofFace[],
  project: Projector,
): RoofFace[] | undefined {
  const projected = faces.map(({ points, heights }) => ({
    points: points.map(([lon, lat]) => project(lon, lat)),
    heights: [...heights],
  }))
  const isPlaced = projected.every(({ points }) => points.flat().every(Number.isFinite))
  return isPlaced ? projected : undefined
}

/** The attribute with its leading blank, or empty text when there are no faces. */
export function roofFacesAttribute(faces: readonly RoofFace[] | null | undefined): string {
  if (!faces || faces.length === 0) return ''
  const texts = faces.map(({ points, heights }) =>
    points.map(([x, y], index) => [x, y, heights[index]!].map(hundredths).join()).join(' '),
  )
  return ` data-roof-faces="${texts.join(';')}"`
}

const hundredths = (value: number) => String(Math.round(value * 100) / 100)
