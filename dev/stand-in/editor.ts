/** What the studio asks of a course: its card, its map, the player's draft and its versions. */
import { applyChanges, type PublishedChange } from './apply-changes'
import { type Course, cardField, findCourse } from './courses'
import { latLon, parOf } from './directory'
import { Refusal, type RouteGroup } from './routing'

const notKnown = (course: Course, baseRevision: unknown) =>
  String(baseRevision) !== String(course.revision)

const routingsOf = ({ holes }: Course) =>
  holes.map(({ id, number, par, handicap, line }) => ({ id, number, par, handicap, line }))

export const editorRoutes: RouteGroup = {
  signedIn: {
    'GET /api/directory/:id/editable-card': ({ state, params }) => {
      const course = findCourse(state, params.id)
      const { id, club, holes, teeId } = course
      const field = (table: string, rowId: string, name: string, seed: unknown) =>
        cardField(course, table, rowId, name, seed)
      const name = field('courses', id, 'name', course.name)
      return {
        courseId: id,
        title: name,
        course: {
          id,
          name,
          clubId: club.id,
          altitudeM: field('courses', id, 'altitudeM', 12),
          windTowardDeg: field('courses', id, 'windTowardDeg', null),
          designer: field('courses', id, 'designer', 'A. Tesk'),
          isFantasy: false,
          position: latLon(course),
          isPracticeFacility: false,
          isNine: course.isNine,
          userBuilt: null,
          terrain: { build: course.stage === 'waiting' ? 'not_built' : 'built', imagery: null },
        },
        club: {
          id: club.id,
          name: field('clubs', club.id, 'name', club.name),
          address: field('clubs', club.id, 'address', `1 Fairway Road, ${club.city}`),
          cityId: field('clubs', club.id, 'cityId', 'city-1'),
          city: club.city,
          state: null,
          country: 'Teskland',
          courses: [],
        },
        holes: holes.map(hole => ({
          id: hole.id,
          number: hole.number,
          par: field('holes', hole.id, 'par', hole.par),
          handicap: field('holes', hole.id, 'handicap', hole.handicap),
          parWomen: field('holes', hole.id, 'parWomen', null),
          handicapWomen: field('holes', hole.id, 'handicapWomen', null),
        })),
        tees: [
          {
            id: teeId,
            name: field('tees', teeId, 'name', 'White'),
            isCombo: false,
            colorHex: field('tees', teeId, 'colorHex', '#ffffff'),
            totalYards: holes.reduce((sum, { yards }) => sum + yards, 0),
          },
        ],
        yardages: holes.map(hole => {
          const rowId = yardageRowId(hole.id)
          const yardage = field('hole_tees', rowId, 'yardage', hole.yards)
          return { id: rowId, teeId, holeId: hole.id, yardage, par: null }
        }),
        pending: [],
      }
    },

    'GET /api/directory/:id/editor': ({ state, params }) => {
      const course = findCourse(state, params.id)
      if (course.stage === 'waiting') {
        return { state: 'waiting', courseId: course.id, reason: 'terrain_not_built' }
      }
      const { id, holes, revision } = course
      return {
        state: 'ready',
        courseId: id,
        revision: String(revision),
        input: {
          ...course.frame,
          title: course.name,
          directoryId: id,
          holeRoutings: routingsOf(course),
          holes: holes.map(({ number, par, handicap, yards }) => ({
            number,
            par,
            handicapIndex: handicap,
            yardages: [{ teeId: 'White', yardage: yards }],
          })),
        },
        frame: course.frame,
        layouts: null,
        look: { approved: course.look, shown: course.look },
        referenceImages: [],
      }
    },

    'GET /api/directory/:id/shapes': ({ state, params, announceBuild }) => {
      const course = findCourse(state, params.id)
      if (course.stage === 'waiting') return { state: 'waiting', reason: 'terrain_not_built' }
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
        golf: course.golf,
        sharedShapes: {},
        scenery: null,
      }
    },

    'GET /api/directory/:id/editor/draft': ({ state, params, account }) => {
      const { drafts, revision } = findCourse(state, params.id)
      return { draft: drafts.get(account.id) ?? null, revision: String(revision) }
    },
    'PUT /api/directory/:id/editor/draft': ({ state, params, account, body }) => {
      const { drafts } = findCourse(state, params.id)
      const updatedAt = stampAfter(drafts.get(account.id)?.updatedAt)
      drafts.set(account.id, { baseRevision: body.baseRevision, batches: body.batches, updatedAt })
      return { updatedAt }
    },
    'PATCH /api/directory/:id/editor/draft': ({ state, params, account, body }) => {
      const { drafts } = findCourse(state, params.id)
      const stored = drafts.get(account.id)
      if (!stored || stored.updatedAt !== body.since || stored.batches.length < body.keep) {
        throw new Refusal(409, 'The draft has changed since', 'draft_changed')
      }
      const batches = [...stored.batches.slice(0, body.keep), ...body.append]
      const updatedAt = stampAfter(stored.updatedAt)
      drafts.set(account.id, { baseRevision: body.baseRevision, batches, updatedAt })
      return { updatedAt }
    },

    'POST /api/directory/:id/changesets': ({ state, params, account, body, header }) => {
      const course = findCourse(state, params.id)
      const publishId = header('x-course-publish')
      const publishKey = `${account.id} ${publishId}`
      const earlier = publishId && course.published.get(publishKey)
      if (earlier) return earlier

      const changes: PublishedChange[] = body?.changes ?? []
      // A client that never loaded the course knows no revision, and says 0.
      if (notKnown(course, body?.baseRevision) && String(body?.baseRevision) !== '0') {
        const conflicts = changes.map((_, index) => ({ index, current: null }))
        throw new Refusal(
          409,
          'Somebody changed the course since you began',
          'changeset_conflict',
          { conflicts },
        )
      }
      applyChanges(course, changes, body.live)
      course.revision++
      const changesetId = state.nextId('changeset')
      course.history.unshift({
        id: changesetId,
        version: course.revision,
        source: 'player',
        author: account.displayName,
        authorId: account.id,
        publishedAt: new Date().toISOString(),
        ...(body.comment && { comment: body.comment }),
        changes: changes.map((change, index) => historyChange(change, `${changesetId}-${index}`)),
      })
      course.drafts.delete(account.id)
      const reply = { revision: String(course.revision), version: course.revision }
      if (publishId) course.published.set(publishKey, reply)
      return reply
    },

    'GET /api/directory/:id/club-courses': ({ state, params }) => {
      const course = findCourse(state, params.id)
      const siblings = state.courses.filter(({ club }) => club === course.club)
      return {
        courses: siblings.map(one => ({
          id: one.id,
          name: one.name,
          nine: one.isNine,
          holes: one.holes.length,
          here: one === course,
          altitudeM: 12,
          windTowardDeg: null,
          designer: 'A. Tesk',
        })),
      }
    },
    'GET /api/directory/:id/clubs': ({ state }) => ({
      items: [...new Set(state.courses.map(({ club }) => club))].map(({ id, name, city }) => ({
        id,
        name,
        city,
        km: 0,
        courses: state.courses.filter(({ club }) => club.id === id).length,
      })),
    }),
    'GET /api/directory/:id/osm-freshness': () => ({}),
    'GET /api/directory/:id/ground-blocks': () => ({ blocks: [] }),
    'GET /api/directory/:id/hole-routings': ({ state, params }) => ({
      items: routingsOf(findCourse(state, params.id)),
    }),
    'GET /api/directory/:id/provenance': ({ state, params }) => {
      const course = findCourse(state, params.id)
      const { name, club, holes, golf } = course
      const yards = holes.reduce((sum, hole) => sum + hole.yards, 0)
      return {
        course: { name, source: 'stand-in' },
        club: { name: club.name, city: club.city },
        osm: null,
        osmPlace: null,
        footprint: null,
        overrides: [],
        holes: {
          total: holes.length,
          routingSources: null,
          selectedBy: null,
          nines: [],
          parMismatches: [],
          lengthMismatches: [],
        },
        tees: [
          {
            gender: 'men',
            ord: 1,
            name: 'White',
            courseRating: null,
            slopeRating: null,
            totalYards: yards,
            parTotal: parOf(course),
            source: 'stand-in',
          },
        ],
        counts: { shapes: golf.length },
      }
    },
    'GET /api/directory/:id/editor/canopy-offset': () => ({ player: null, stored: false }),

    'GET /api/map-layers/courses/:id/tree-tiles': () => ({ tiles: [] }),
    'GET /api/map-layers/courses/:id/tree-areas': () => ({ areas: [] }),
    'GET /api/map-layers/courses/:id/rocks': () => ({ rocks: [] }),

    'GET /api/course-history': ({ state, query }) => {
      const text = (query.get('search') ?? '').toLowerCase()
      const found = state.courses.filter(({ name }) => name.toLowerCase().includes(text))
      const items = found.slice(Number(query.get('offset') ?? 0)).map(({ id, name, revision }) => ({
        courseId: id,
        name,
        version: revision,
      }))
      return { items, total: found.length }
    },
    'GET /api/course-history/:id': ({ state, params }) => ({
      items: findCourse(state, params.id).history.map(({ id, ...version }) => ({
        changesetId: id,
        ...version,
      })),
    }),
    'GET /api/course-history/:id/osm-diff': () => ({ differences: [] }),
  },
}

// Yardage rows have ids of their own, made from those of their holes.
const yardageRowId = (holeId: string) => holeId.replace('-4000-', '-4001-')

/** Two saves within a millisecond still get different stamps. */
function stampAfter(earlier: string | undefined): string {
  const now = Date.now()
  const last = earlier ? Date.parse(earlier) : 0
  return new Date(Math.max(now, last + 1)).toISOString()
}

const historyChange = (change: PublishedChange, id: string) => ({
  id,
  table: change.table ?? change.row?.table ?? 'courses',
  field: change.field ?? change.op,
  kind: change.op === 'add' || change.op === 'remove' ? change.op : 'setField',
  before: change.from ?? null,
  after: change.value ?? null,
})
