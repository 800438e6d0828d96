/** What the studio's map is made of: the editor's record and the captured shapes. */
import {
  type GroundSetting,
  isGroundSetting,
} from '../../../course/catalogs/surfaces/ground-settings'
import type { Pin } from '../../../course/layout/layout-document'
import type { GolfShape } from '../../../course/sources/golf/golf-shape'
import { alignedFrame } from '../../../course/sources/trace/canvas-datum'
import type { CapturedShapes, EditorRecord } from '../../../server/types/directory-course'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import { type Course, cardField, findCourse, yardsOf } from '../world/course/course'
import { rawHeightmapOf } from '../world/course/ground-files'
import { nameOf } from './directory'
import { canvasOf, hasRawHeightmap, rawHeightmapUrl } from './ground-canvas'
import { withIslandsLeft } from './islands-left'
import { outlineOfShape } from './outline-of-shape'

export const routingsOf = ({ holes }: Course) =>
  holes.map(({ id, number, par, handicap, line }) => ({ id, number, par, handicap, line }))

/** The page makes the name of a pin without a day from its hole and its id. */
const asNamedByPage = (pin: Pin): Pin =>
  pin.pinDay ? pin : { ...pin, id: pin.id.replace(/^pin-\d+-/, '') }

async function editorRecord(state: State, course: Course, address: string): Promise<EditorRecord> {
  const { id, holes, tees, revision, alignment } = course
  if (course.stage === 'waiting') {
    return { state: 'waiting', courseId: id, reason: 'terrain_not_built' }
  }
  const hasRaw = hasRawHeightmap(course)
  const ground = hasRaw && rawHeightmapOf(course.frame)
  const frame = alignedFrame(course.frame, alignment.shapes)
  return {
    state: 'ready',
    courseId: id,
    revision: String(revision),
    input: {
      ...frame,
      title: nameOf(course),
      directoryId: id,
      holeRoutings: routingsOf(course),
      nativeGround: 'parkland',
      rawHeightmapUrl: hasRaw ? rawHeightmapUrl(address, course) : null,
      minMaxInner: ground
        ? {
            sizeMeters: frame.canvasSize,
            minMeters: ground.minMeters,
            maxMeters: ground.maxMeters,
          }
        : null,
      holes: holes.map(hole => ({
        number: hole.number,
        par: cardField(course, 'holes', hole.id, 'par', hole.par),
        handicapIndex: hole.handicap,
        yardages: tees.map(({ name }) => ({ teeId: name, yardage: yardsOf(course, hole, name) })),
      })),
    },
    frame,
    canvas: await canvasOf(state, course, address),
    layouts: holes.map(({ layout }) => ({ ...layout, pins: layout.pins.map(asNamedByPage) })),
    look: { approved: course.look, shown: course.look },
    referenceImages: course.units.filter(({ value }) => !isSide(value)),
  }
}

const isSide = (value: unknown): value is GroundSetting =>
  isGroundSetting(value) && value.key === 'boundary.mode'

/** On which side of a line it is out of bounds is told by the line. */
function withSide(shape: GolfShape, { id, units }: Course): GolfShape {
  if (shape.kind !== 'outOfBounds' || !shape.id) return shape
  const outline = outlineOfShape(id, shape.id)
  const sides = units.map(({ value }) => value).filter(isSide)
  const set = sides.findLast(side => side.shape === outline)
  return set ? { ...shape, side: String(set.value) } : shape
}

/** The range and the boundary are drawn on the club's practice ground too. */
function sharedShapesOf({ golf, club, id }: Course, courses: Course[]) {
  const practice = courses.find(one => one.club === club && one.isPractice && one.id !== id)
  if (!practice) return {}
  const shared = golf.filter(
    ({ kind, name }) => kind === 'outOfBounds' || (kind === 'tee' && name === 'Range'),
  )
  const named = { courses: [{ id: practice.id, name: practice.name }] }
  return Object.fromEntries(shared.flatMap(shape => (shape.id ? [[shape.id, named]] : [])))
}

export const courseMapRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/editor': ({ state, params, address }) =>
      editorRecord(state, findCourse(state, params.id), address),

    'GET /api/directory/:id/shapes': ({ state, params, announceBuild }): CapturedShapes => {
      const course = findCourse(state, params.id)
      if (course.stage === 'waiting') return { state: 'failed', reason: 'terrain_not_built' }
      if (course.stage === 'preparing') {
        course.mapPolls++
        if (course.mapPolls < 3) {
          if (course.mapPolls === 2) announceBuild(course.id)
          return { state: 'preparing', progress: { step: 'world', percent: 50 } }
        }
        course.stage = 'ready'
      }
      return {
        state: 'ready',
        revision: String(course.revision),
        ...course.rows,
        golf: course.golf.map(shape => withSide(withIslandsLeft(shape), course)),
        sharedShapes: sharedShapesOf(course, state.courses),
        scenery: course.scenery ?? null,
      }
    },
    'GET /api/directory/:id/ground-blocks': ({ state, params }) => ({
      blocks: findCourse(state, params.id).groundBlocks,
    }),
    'GET /api/directory/:id/hole-routings': ({ state, params }) => ({
      items: routingsOf(findCourse(state, params.id)),
    }),
    'GET /api/directory/:id/editor/canopy-offset': ({ state, params }) => {
      const { rows, alignment } = findCourse(state, params.id)
      const { treeTiles } = rows
      const stored = treeTiles.length > 0
      return {
        ...(stored && { laid: alignment.canopy ?? { x: 0, y: 0 } }),
        player: alignment.canopy,
        stored,
      }
    },
  },
}
