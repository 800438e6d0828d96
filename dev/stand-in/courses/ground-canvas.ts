/** The canvas that a course was built on, and the files it names. */

import type { TerrainCanvas } from '../../../server/types/terrain-canvas'
import { fileReply } from '../file-reply'
import { notFound } from '../refusal'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { type Course, findCourse, greatHeathName } from '../world/course/course'
import { canvasFitOf, rawHeightmapOf, terrainPackOf } from '../world/course/ground-files'
import { terrainIdOf } from '../world/course/reshaped-ground'
import { builtGroundOf } from './terrain-builds'
import { hasPictures } from './world-files'

/** The large course has a raw heightmap; the others live on terrain tiles. */
export const hasRawHeightmap = ({ name }: Course) => name === greatHeathName

export const rawHeightmapUrl = (address: string, { id }: Course) =>
  `${address}/api/files/heightmaps/${id}.raw`

const picturesOf = (address: string, course: Course): TerrainCanvas['satellite'] => {
  const none = { googleInner: null, googleOuter: null, bingInner: null, bingOuter: null }
  if (course.name !== greatHeathName || !hasPictures(course)) return none
  const picture = (name: string) => `${address}/api/files/world/great-heath-${name}.jpg`
  return { ...none, bingInner: picture('bing-inner'), bingOuter: picture('bing-outer') }
}

export async function canvasOf(
  state: State,
  course: Course,
  address: string,
): Promise<TerrainCanvas | null> {
  if (course.stage === 'waiting') return null
  const { frame } = course
  const shared = {
    buildId: terrainIdOf(course.id),
    fit: canvasFitOf(frame),
    canvasSizeMeters: frame.canvasSize,
    outerSizeMeters: frame.outerCanvasSize,
    hillshade: null,
    satellite: picturesOf(address, course),
    overlayOffsets: { ...course.alignment.imagery },
    measured: hasPictures(course) ? { google: { x: 0.4, y: -0.3 }, bing: { x: -1.6, y: 0.9 } } : {},
  }
  const built = builtGroundOf(state, course, address)
  if (built) {
    const { tiles, ...range } = built
    return { ...shared, ...range, rawHeightmap: null, terrainTiles: { tiles } }
  }
  if (hasRawHeightmap(course)) {
    const { minMeters, maxMeters } = rawHeightmapOf(frame)
    const rawHeightmap = rawHeightmapUrl(address, course)
    return { ...shared, minMeters, maxMeters, rawHeightmap }
  }
  const { name, tiles, minMeters, maxMeters } = await terrainPackOf(frame)
  const pack = `${address}/api/files/terrain-packs/${name}.pack?course=${course.id}`
  return {
    ...shared,
    minMeters,
    maxMeters,
    rawHeightmap: null,
    terrainTiles: { tiles: tiles.map(tile => ({ ...tile, pack })) },
  }
}

export const groundCanvasRoutes: RouteGroup = {
  everyone: {
    'GET /api/files/heightmaps/:file': call => {
      const course = findCourse(call.state, call.params.file!.replace('.raw', ''))
      return fileReply(call, new Uint8Array(rawHeightmapOf(course.frame).buffer))
    },
    'GET /api/files/terrain-packs/:pack': async call => {
      const { name, bytes } = await terrainPackOf(
        findCourse(call.state, call.query.get('course')).frame,
      )
      if (call.params.pack !== `${name}.pack`) throw notFound('Pack')
      return fileReply(call, bytes)
    },
  },
}
