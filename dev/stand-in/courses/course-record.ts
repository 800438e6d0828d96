/** What the studio's record steps read of a course: its card, its club and where all that is from. */
import type { EditableCard, EditableTee, Provenance } from '../../../server/types/directory-course'
import type { RouteGroup } from '../routing'
import type { State } from '../state'
import type { CourseTee } from '../world/course/card'
import {
  type Course,
  cardField,
  courseFields,
  findCourse,
  latLon,
  yardageRowId,
  yardsOf,
} from '../world/course/course'
import { parOf } from './directory'
import { osmWayOf } from './hole-layout'
import { kmBetween, placeOfClub } from './places'
import { clubField } from './shared-club'
import { hasTracingImagery } from './terrain-builds'

function editableTee(course: Course, tee: CourseTee): EditableTee {
  const { id, name, colorHex, men, women, isCombo = false } = tee
  const own = `tees:${id}:`
  const edited = [...course.cardFields].flatMap(([key, value]) =>
    key.startsWith(own) ? [[key.slice(own.length), value] as const] : [],
  )
  return {
    id,
    name,
    isCombo,
    colorHex,
    totalYards: course.holes.reduce((sum, hole) => sum + yardsOf(course, hole, name), 0),
    menCourseRating: men?.rating ?? null,
    menSlopeRating: men?.slope ?? null,
    womenCourseRating: women?.rating ?? null,
    womenSlopeRating: women?.slope ?? null,
    // Stepped from the tees that the club had rated.
    ...(!women && men && { inUse: { womenCourseRating: men.rating + 5.4, womenSlopeRating: 139 } }),
    ...Object.fromEntries(edited),
  }
}

function editableCard(state: State, course: Course): EditableCard {
  const { id, club, holes, tees } = course
  const field = <Value>(table: string, rowId: string, name: string, seed: Value) =>
    cardField(course, table, rowId, name, seed)
  const fields = courseFields(course)
  const others = state.courses.filter(one => one.club === club && one !== course)
  const build = state.publishedCourses.find(one => one.id === course.projectId)
  return {
    courseId: id,
    title: fields.name,
    course: {
      ...fields,
      id,
      clubId: club.id,
      isFantasy: course.projectId !== null,
      position: latLon(course),
      isPracticeFacility: course.isPractice,
      isNine: course.isNine,
      ...(course.isNine && {
        nineUsage: {
          eighteensWith: others.filter(({ isNine }) => isNine).map(nine => nine.name),
          rounds: 41,
          records: 3,
          events: 1,
          builds: 0,
        },
      }),
      userBuilt: build ? { projectId: build.id } : null,
      // A course of the editor project brings its own ground.
      ...(!course.projectId && {
        terrain: {
          build: course.stage === 'waiting' ? 'not_built' : 'built',
          imagery: course.stage === 'ready' && hasTracingImagery(state, course),
        },
      }),
    },
    club: {
      id: club.id,
      name: club.name,
      address: club.address,
      cityId: clubField(state, club, 'cityId'),
      ...placeOfClub(state, club),
      courses: others.map(other => ({ id: other.id, name: other.name })),
    },
    holes: holes.map(hole => ({
      id: hole.id,
      number: hole.number,
      par: field('holes', hole.id, 'par', hole.par),
      handicap: field('holes', hole.id, 'handicap', hole.handicap),
      parWomen: field('holes', hole.id, 'parWomen', hole.par),
      handicapWomen: field('holes', hole.id, 'handicapWomen', hole.handicapWomen),
    })),
    tees: tees.map(tee => editableTee(course, tee)),
    yardages: holes.flatMap(hole =>
      tees.map(tee => {
        const id = yardageRowId(hole.id, tee)
        return {
          id,
          teeId: tee.id,
          holeId: hole.id,
          yardage: yardsOf(course, hole, tee.name) || null,
          par: field<number | null>('hole_tees', id, 'par', null),
          playsFromTeeId: field<string | null>('hole_tees', id, 'playsFromTeeId', null),
        }
      }),
    ),
    pending: [],
  }
}

function provenanceOf(state: State, course: Course): Provenance {
  const { name, club, holes, golf, tees, frame } = course
  const { city, country } = placeOfClub(state, club)
  return {
    course: { name, source: 'club website', designer: course.designer },
    club: { name: club.name, city, address: club.address },
    osm: { type: 'way', id: osmWayOf(course), name },
    osmPlace: { city, country },
    footprint: {
      source: 'holes',
      innerMeters: frame.canvasSize,
      outerMeters: frame.outerCanvasSize,
    },
    overrides: [...course.cardFields].map(([field, value]) => ({ field, value })),
    holes: {
      total: holes.length,
      routingSources: { osm: holes.length },
      selectedBy: 'footprint',
      nines: [],
      parMismatches: [],
      lengthMismatches: [],
    },
    tees: tees.flatMap(({ name: tee, men, women }, ord) =>
      (['men', 'women'] as const).flatMap(gender => {
        const rated = gender === 'men' ? men : women
        if (!rated) return []
        return {
          gender,
          ord: ord + 1,
          name: tee,
          courseRating: rated.rating,
          slopeRating: rated.slope,
          totalYards: holes.reduce((sum, hole) => sum + yardsOf(course, hole, tee), 0),
          parTotal: parOf(course),
          source: 'club card',
        }
      }),
    ),
    counts: { shapes: golf.length, holes: holes.length, tees: tees.length },
  }
}

export const courseRecordRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/editable-card': ({ state, params }) =>
      editableCard(state, findCourse(state, params.id)),

    'GET /api/directory/:id/club-courses': ({ state, params }) => {
      const course = findCourse(state, params.id)
      return {
        courses: state.courses
          .filter(({ club, isPractice }) => club === course.club && !isPractice)
          .map(one => ({
            ...courseFields(one),
            id: one.id,
            nine: one.isNine,
            holes: one.holes.length,
            here: one === course,
          })),
      }
    },
    'GET /api/directory/:id/clubs': ({ state, params, query }) => {
      const here = latLon(findCourse(state, params.id))
      const text = (query.get('q') ?? '').trim().toLowerCase()
      const clubs = new Set(state.courses.map(({ club }) => club))
      const found = [...clubs]
        .filter(({ name, city }) => `${name} ${city}`.toLowerCase().includes(text))
        .map(club => {
          const courses = state.courses.filter(course => course.club === club)
          return {
            id: club.id,
            name: club.name,
            city: club.city,
            km: Math.round(Math.min(...courses.map(course => kmBetween(here, latLon(course))))),
            courses: courses.filter(({ isPractice }) => !isPractice).length,
          }
        })
        .sort((a, b) => a.km - b.km)
      return { items: found.slice(0, 20) }
    },
    'GET /api/directory/:id/provenance': ({ state, params }) =>
      provenanceOf(state, findCourse(state, params.id)),
  },
}
