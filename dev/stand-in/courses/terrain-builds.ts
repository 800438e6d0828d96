/** The shared cache of terrain tiles, and the builds that fill it. */
import { createHash } from 'node:crypto'
import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import {
  type TerrainTileKey,
  terrainColumnCount,
  terrainTileBounds,
  terrainTileKeyAt,
  terrainTileName,
} from '../../../course/sources/terrain/terrain-grid'
import { fileReply } from '../file-reply'
import { notFound, Refusal } from '../refusal'
import type { RouteGroup } from '../routing'
import { findRow } from '../rows'
import type { State } from '../state'
import { uploadAddress } from '../uploads'
import {
  groundKey,
  mapSquare,
  ownSquare,
  type StoredTile,
  seededKey,
  squareKey,
  surroundingsOf,
  type TerrainBuildRow,
  type TerrainCache,
  type TerrainSquare,
} from '../world/built-terrain'
import { type Course, findCourse } from '../world/course/course'

/** The square that a request spells out, if it does. */
export function askedSquare(query: URLSearchParams): TerrainSquare | undefined {
  const read = (name: string) => Number(query.get(name) ?? Number.NaN)
  const center = { lat: read('centerLat'), lon: read('centerLon') }
  const [innerMeters, outerMeters] = [read('innerMeters'), read('outerMeters')]
  const all = [center.lat, center.lon, innerMeters, outerMeters]
  return all.every(Number.isFinite) ? { center, innerMeters, outerMeters } : undefined
}

/** A course for labels lies on the ground of the one that it copies. */
function finishedBuilds({ terrain, courses, labelCourses }: State, course: Course) {
  const copiedId =
    !courses.includes(course) && labelCourses.find(label => label.course === course)?.sourceId
  return terrain.builds.filter(
    ({ courseId, isComplete }) => isComplete && (courseId === course.id || courseId === copiedId),
  )
}

export function findBuild(
  state: State,
  course: Course,
  square: TerrainSquare = ownSquare(course),
  datasetKey?: string | null,
): TerrainBuildRow | undefined {
  return finishedBuilds(state, course).findLast(
    build =>
      squareKey(build.square) === squareKey(square) &&
      (!datasetKey || build.datasetKey === datasetKey),
  )
}

/** Pictures are fetched after the ground is built, and stay when that is built again. */
export const hasTracingImagery = (state: State, course: Course, ground = ownSquare(course)) =>
  finishedBuilds(state, course).some(
    ({ square, record }) => groundKey(square) === groundKey(ground) && record.hasOverlays === true,
  )

/** The tiles of a level that touch a square. */
function tilesOver({ lat, lon }: TerrainSquare['center'], sideM: number, level: number) {
  const north = sideM / 2 / metresPerDegree
  const east = sideM / 2 / heldMetresPerLonDegree(lat)
  const first = terrainTileKeyAt(level, lon, lat - north).y
  const last = terrainTileKeyAt(level, lon, lat + north).y
  const keys: TerrainTileKey[] = []
  for (let y = first; y <= last; y++) {
    const { minLat, maxLat } = terrainTileBounds({ level, y, x: 0 })
    const middle = (minLat + maxLat) / 2
    const west = terrainTileKeyAt(level, lon - east, middle).x
    const { x: right } = terrainTileKeyAt(level, lon + east, middle)
    // Beyond the date line, columns count from 0 again.
    const columns = terrainColumnCount(level, y)
    const beyond = (right - west + columns) % columns
    for (let step = 0; step <= beyond; step++) keys.push({ level, y, x: (west + step) % columns })
  }
  return keys
}

const coarseLevel = 6

const neededTiles = ({
  square: { center, innerMeters },
  surroundings: { outerMeters },
}: TerrainBuildRow) => ({
  inner: tilesOver(center, innerMeters, 0),
  outer: tilesOver(center, outerMeters, 1),
  global: [terrainTileKeyAt(coarseLevel, center.lon, center.lat)],
})

const tileId = (datasetKey: string, key: TerrainTileKey) => `${datasetKey}/${terrainTileName(key)}`

const findBegunBuild = ({ terrain }: State, id: string | undefined) =>
  findRow(terrain.builds, id, 'Terrain build')

function findOpenBuild(state: State, id: string | undefined): TerrainBuildRow {
  const build = findBegunBuild(state, id)
  if (build.isComplete) throw notFound('Terrain build')
  return build
}

const packKey = (hash: string) => `terrain-packs/${hash}`

/** Keeps a batch as it came: readers fetch each tile as a stretch of it. */
function storeBatch({ terrain, uploads }: State, datasetKey: string, bytes: Uint8Array) {
  const packHash = createHash('sha256').update(bytes).digest('hex')
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  let stored = 0
  for (let offset = 0; offset < bytes.length; ) {
    const length = view.getUint32(offset, true)
    const start = offset + 4
    const tile = bytes.subarray(start, start + length)
    if (tile.length !== length || Buffer.from(tile.subarray(0, 4)).toString() !== 'TGTT') {
      throw new Refusal(400, 'The batch is damaged', 'bad_tiles')
    }
    const key = {
      level: view.getUint8(start + 5),
      y: view.getInt32(start + 8, true),
      x: view.getInt32(start + 12, true),
    }
    terrain.tiles.set(tileId(datasetKey, key), {
      packHash,
      offset: start,
      length,
      hash: createHash('sha256').update(tile).digest('hex'),
      lowest: view.getInt32(start + 16, true) / 100,
      highest: view.getInt32(start + 24, true) / 100,
    })
    stored++
    offset = start + length
  }
  uploads.set(packKey(packHash), bytes)
  return stored
}

/** The stored tiles of a square, inner ones first; those that are missing are left out. */
function storedTiles({ tiles }: TerrainCache, datasetKey: string, keys: TerrainTileKey[]) {
  return keys.flatMap(key => tiles.get(tileId(datasetKey, key)) ?? [])
}

export const tilesOfDataset = ({ terrain, uploads }: State, datasetKey: string) =>
  [...terrain.tiles]
    .filter(([id]) => id.startsWith(`${datasetKey}/`))
    .map(([, { packHash, offset, length }]) =>
      uploads.get(packKey(packHash))!.subarray(offset, offset + length),
    )

/** The ground under a course as a launcher has built it; none while it lies on older terrain. */
export function builtGroundOf({ terrain }: State, course: Course, address: string) {
  const build = terrain.builds.findLast(
    one => one.isComplete && one.courseId === course.id && one.datasetKey !== seededKey,
  )
  if (!build || squareKey(build.square) !== squareKey(mapSquare(course))) return null
  const { inner, outer } = neededTiles(build)
  const found = storedTiles(terrain, build.datasetKey, [...inner, ...outer])
  return {
    tiles: found.map(({ packHash, offset, length, hash }) => ({
      pack: `${address}/terrain-packs/${packHash}`,
      offset,
      length,
      hash,
    })),
    ...heightsOf(found),
  }
}

const heightsOf = (tiles: StoredTile[]) => ({
  minMeters: Math.min(...tiles.map(({ lowest }) => lowest)),
  maxMeters: Math.max(...tiles.map(({ highest }) => highest)),
})

const asKey = ({ level, y, x }: TerrainTileKey) => [level, y, x]

export const terrainBuildRoutes: RouteGroup = {
  everyone: {
    'GET /terrain-packs/:hash': ({ state, params, header }) => {
      const bytes = state.uploads.get(packKey(params.hash!))
      if (!bytes) throw notFound('Pack')
      return fileReply({ header }, bytes)
    },
  },
  signedIn: {
    'POST /api/directory/:id/terrain-builds': ({ state, params, body, address }) => {
      const course = findCourse(state, params.id)
      const { datasetKey, files = [], plan } = body
      const id = state.nextId('terrain')
      const square = plan
        ? { ...plan, center: { lat: plan.centerLat, lon: plan.centerLon } }
        : ownSquare(course)
      state.terrain.builds.push({
        id,
        courseId: course.id,
        datasetKey,
        square,
        surroundings: surroundingsOf(course, square),
        isComplete: false,
        record: {},
      })
      return {
        buildId: id,
        uploads: (files as { fileName: string }[]).map(({ fileName }) => {
          const key = `${id}/${fileName}`
          return { uploadUrl: uploadAddress(address, key), s3Uri: `s3://stand-in/${key}` }
        }),
      }
    },
    'GET /api/terrain/builds/:build/tile-plan': ({ state, params }) => {
      const build = findOpenBuild(state, params.build)
      const { datasetKey, square, surroundings } = build
      const { inner, outer, global } = neededTiles(build)
      const isMissing = (key: TerrainTileKey) => !state.terrain.tiles.has(tileId(datasetKey, key))
      const missing = [inner, outer, global].map(keys => keys.filter(isMissing).map(asKey))
      const { minLon, minLat, maxLon, maxLat } = terrainTileBounds(global[0]!)
      const all = inner.length + outer.length + global.length
      return {
        inner: missing[0],
        outer: missing[1],
        ...(missing[2]!.length > 0 && {
          global: { box: [minLon, minLat, maxLon, maxLat], tiles: missing[2] },
        }),
        innerMeters: square.innerMeters,
        outerMeters: surroundings.outerMeters,
        reused: all - missing.flat().length,
      }
    },
    'POST /api/terrain/builds/:build/tiles': ({ state, params, body }) => {
      const { datasetKey } = findOpenBuild(state, params.build)
      return { stored: storeBatch(state, datasetKey, body) }
    },
    'POST /api/terrain/builds/:build/tiles/finish': ({ state, params, body }) => {
      const build = findBegunBuild(state, params.build)
      if (!build.isComplete) {
        build.record = { outputCrs: body.outputCrs, datum: body.datum ?? null }
      }
      return { pending: true }
    },
    'GET /api/terrain/builds/:build/tiles/finish': ({ state, params, address, announceBuild }) => {
      // Whoever lost the answer asks again.
      const build = findBegunBuild(state, params.build)
      const { inner, outer } = neededTiles(build)
      const keys = [...inner, ...outer]
      const found = storedTiles(state.terrain, build.datasetKey, keys)
      if (found.length < keys.length) {
        const error = `${keys.length - found.length} tiles are missing`
        return { pending: false, state: 'failed', error }
      }
      const minMax = { inner: heightsOf(found.slice(0, inner.length)) }
      if (!build.isComplete) {
        completeBuild(state, build, { ...build.record, files: {}, minMax }, announceBuild)
      }
      const packs = [...new Set(found.map(tile => tile.packHash))]
      return { pending: false, manifests: packs.map(hash => `${address}/terrain-packs/${hash}`) }
    },
    'POST /api/directory/:id/terrain-builds/:build/complete': ({
      state,
      params,
      body,
      announceBuild,
    }) => {
      const build = findOpenBuild(state, params.build)
      if (body.error) {
        state.terrain.builds = state.terrain.builds.filter(one => one !== build)
        return { build: null }
      }
      const { files, minMax, outputCrs, merge } = body
      const before = merge && findBuild(state, findCourse(state, params.id), build.square)
      const record = before
        ? { ...before.record, files: { ...before.record.files, ...files }, hasOverlays: true }
        : { files, minMax, outputCrs }
      completeBuild(state, build, record, announceBuild)
      return { build: build.record }
    },
    'GET /api/directory/:id/terrain-build': ({ state, params, query }) => {
      const course = findCourse(state, params.id)
      const build = findBuild(state, course, askedSquare(query), query.get('datasetKey'))
      return { build: build?.record ?? null }
    },
  },
}

function completeBuild(
  state: State,
  build: TerrainBuildRow,
  record: object,
  announceBuild: (courseId: string) => void,
) {
  const course = findCourse(state, build.courseId)
  build.record = {
    sourceLabel: 'Heathland Survey',
    hasOverlays: hasTracingImagery(state, course, build.square),
    ...record,
    datasetKey: build.datasetKey,
  }
  build.isComplete = true
  if (course.stage === 'waiting') {
    course.stage = 'ready'
    course.frame = { ...course.frame, outerCanvasSize: build.square.outerMeters }
  }
  announceBuild(course.id)
}
