/** The elevation data that covers a course, and the reference systems it may be in. */
import { elevationDatasetKey } from '../../../course/catalogs/elevation-dataset-key'
import { ringBounds } from '../../../course/geometry/canvas-geometry'
import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import {
  type SurveyName,
  surveyFile,
  surveyFilesOver,
  surveys,
  worldHeightsFile,
} from '../../terrain-tools/surveys'
import { fileReply } from '../file-reply'
import { notFound } from '../refusal'
import type { RouteGroup } from '../routing'
import type { TerrainSquare } from '../world/built-terrain'
import { findCourse } from '../world/course/course'
import { footprint } from './directory'
import { askedSquare, findBuild } from './terrain-builds'

const listings = {
  heathland: {
    recommended: true,
    tier: 'lidar',
    sourceLabel: 'Heathland Survey',
    resolution: '1 m',
    qualityLevel: 'QL1',
    year: 2024,
  },
  national: {
    tier: 'national',
    sourceLabel: 'Teskland National Heights',
    resolution: '2 m',
    year: 2011,
  },
}

/** Beyond the square, so that no tile on its rim ends half empty. */
const marginM = 300

function surveyGroup(name: SurveyName, square: TerrainSquare, address: string) {
  const { center, outerMeters } = square
  const north = (outerMeters / 2 + marginM) / metresPerDegree
  const east = (outerMeters / 2 + marginM) / heldMetresPerLonDegree(center.lat)
  const { lat, lon } = center
  const { definition, name: group } = surveys[name]
  const items = surveyFilesOver(name, [lon - east, lat - north, lon + east, lat + north]).map(
    ({ fileName, ring }) => ({
      title: fileName,
      downloadURL: `${address}/api/files/surveys/${fileName}`,
      format: 'GeoTIFF',
      crs: definition,
      boundingBox: ringBounds(ring),
      bbox: {
        boundary: {
          type: 'Feature',
          properties: {},
          geometry: { type: 'Polygon', coordinates: [ring] },
        },
      },
    }),
  )
  const datasetKey = elevationDatasetKey(items)
  return {
    datasetKey,
    source: 'Teskland Mapping',
    group,
    overlapPercent: 100,
    ...listings[name],
    items,
  }
}

export const surveyGroups = (square: TerrainSquare, address: string) => [
  surveyGroup('heathland', square, address),
  surveyGroup('national', square, address),
]

const systems = [
  { code: 32632, name: 'WGS 84 / UTM zone 32N', unit: 'metre' },
  { code: 31467, name: 'DHDN / 3-degree Gauss-Kruger zone 3', unit: 'metre' },
  { code: 4326, name: 'WGS 84', unit: 'degree' },
  { code: 6344, name: 'NAD83(2011) / UTM zone 15N', unit: 'metre' },
  { code: 2236, name: 'NAD83 / Florida East (ftUS)', unit: 'US survey foot' },
].map(({ code, ...system }) => ({ id: { authority: 'EPSG', code }, ...system }))

export const surveyRoutes: RouteGroup = {
  everyone: {
    'GET /api/files/surveys/:file': ({ params, header }) => {
      const bytes = surveyFile(params.file!)
      if (!bytes) throw notFound('Survey file')
      return fileReply({ header }, bytes)
    },
    // Read in pieces, after a look at its size.
    'HEAD /api/files/world-heights/:folder/:file': ({ params, header }) =>
      fileReply({ header }, worldHeights(params.folder!)),
    'GET /api/files/world-heights/:folder/:file': ({ params, header }) =>
      fileReply({ header }, worldHeights(params.folder!)),
    'GET /api/terrain/lidar/search': ({ query, address }) => {
      const [lon = 0, lat = 0] = (query.get('center') ?? '').split(',').map(Number)
      return {
        groups: surveyGroups(
          { center: { lat, lon }, innerMeters: 800, outerMeters: 2000 },
          address,
        ),
      }
    },
    'GET /api/terrain/crs/search': ({ query }) => {
      const words = (query.get('query') ?? '').toLowerCase().split(/[\s:]+/)
      const textOf = ({ id, name }: (typeof systems)[number]) =>
        `${id.authority} ${id.code} ${name}`.toLowerCase()
      return { results: systems.filter(one => words.every(word => textOf(one).includes(word))) }
    },
  },
  signedIn: {
    'GET /api/directory/:id/elevation': ({ state, params, query, address }) => {
      const course = findCourse(state, params.id)
      const { center, innerMeters, outerMeters } = footprint(course)
      const plan = { center, innerMeters, outerMeters }
      const square = askedSquare(query) ?? plan
      const found = [...surveyGroups(square, address), ...course.terrain.datasets]
      const groups = found.map(group => ({
        ...group,
        cached: findBuild(state, course, square, group.datasetKey) !== undefined,
      }))
      return { plan, groups }
    },
    'POST /api/directory/:id/elevation/datasets': ({ state, params, body }) => {
      const { terrain } = findCourse(state, params.id)
      const { label, items } = body
      const group = {
        datasetKey: elevationDatasetKey(items),
        sourceLabel: label,
        source: 'import',
        items,
      }
      // Chosen by its key, which files of the same names share.
      const others = terrain.datasets.filter(one => one.datasetKey !== group.datasetKey)
      terrain.datasets = [...others, group]
      return group
    },
  },
}

const worldFiles = new Map<string, Uint8Array>()

function worldHeights(name: string): Uint8Array {
  const bytes = worldFiles.get(name) ?? worldHeightsFile(name)
  if (!bytes) throw notFound('World heights')
  worldFiles.set(name, bytes)
  return bytes
}
