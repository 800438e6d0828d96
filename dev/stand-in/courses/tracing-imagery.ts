/** The pictures that players trace a course over: aerial tiles, in one pack for each course. */
import { heldMetresPerLonDegree, metresPerDegree } from '../../../course/geometry/degree-length'
import type { Frame } from '../../../course/geometry/frame'
import type { CourseImageryRecord, ImageryManifest } from '../../../server/types/course-imagery'
import { fileReply } from '../file-reply'
import { notFound } from '../refusal'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { type Course, findCourse } from '../world/course/course'
import { sha256 } from '../world/course/ground-files'
import { aerialPicture, mercator } from './aerial-pictures'
import { hasTracingImagery } from './terrain-builds'
import { hasPictures, worldFile } from './world-files'

type Packed = { manifest: ImageryManifest; pack: Uint8Array }

/** Maps go down to level 20 and show pictures from up to two levels above. */
const levels = [15, 16, 17, 18]

/** By the ground that they show, which changes as a footprint is moved. */
const packs = new WeakMap<Frame, Packed>()

/** Painted when it is first asked for, which takes a moment. */
function packOf({ courses }: State, { frame }: Course): Packed {
  const known = packs.get(frame)
  if (known) return known
  const { center, canvasSize } = frame
  const [lon, lat] = center
  const east = canvasSize / 2 / heldMetresPerLonDegree(lat)
  const north = canvasSize / 2 / metresPerDegree
  const [left, top] = mercator([lon - east, lat + north])
  const [right, bottom] = mercator([lon + east, lat - north])

  const google: NonNullable<ImageryManifest['sources']['google']> = []
  const pictures: Uint8Array[] = []
  let offset = 0
  for (const z of levels) {
    const tiles = 2 ** z
    for (let y = Math.floor(top * tiles); y <= bottom * tiles; y++) {
      for (let x = Math.floor(left * tiles); x <= right * tiles; x++) {
        const picture = aerialPicture(courses, z, x, y)
        google.push([z, x, y, sha256(picture), 0, offset, picture.length])
        pictures.push(picture)
        offset += picture.length
      }
    }
  }
  const pack = Buffer.concat(pictures)
  // Launchers ask only for packs that are named by their content.
  const manifest = { sources: { google }, packs: [sha256(pack)] }
  const packed = { manifest, pack }
  packs.set(frame, packed)
  return packed
}

export const tracingImageryRoutes: RouteGroup = {
  everyone: {
    'GET /api/files/imagery-manifests/:id': ({ state, params }) =>
      packOf(state, findCourse(state, params.id)).manifest,
    'GET /api/files/imagery-packs/:pack': async call => {
      const name = call.params.pack!.replace('.pack', '')
      const { courses, labelCourses } = call.state
      const painted = [...courses, ...labelCourses.map(({ course }) => course)]
        .map(({ frame }) => packs.get(frame))
        .find(packed => packed?.manifest.packs[0] === name)
      return fileReply(call, painted?.pack ?? (await worldFile('great-heath.pack')))
    },
  },
  signedIn: {
    'GET /api/terrain/courses/:id/imagery': ({ state, params, address }): CourseImageryRecord => {
      const course = findCourse(state, params.id)
      const isMade = hasPictures(course)
      if (!isMade && !hasTracingImagery(state, course)) throw notFound('Imagery')
      const manifest = isMade
        ? '/api/files/world/great-heath.manifest.json'
        : `/api/files/imagery-manifests/${course.id}`
      return {
        manifests: [{ url: address + manifest }],
        packUrlTemplate: '/api/files/imagery-packs/{pack}.pack',
      }
    },
  },
}
