/** The courses of the directory, each in another state of readiness. */
import {
  type Club,
  type Course,
  greatHeathName,
  makeCourse,
  newClub,
  publishedCourseId,
} from './course'
import { drawGreatHeath } from './great-heath'
import { greatHeathHistory } from './history'
import { listedCourses } from './listed-courses'
import { drawPracticeGround, placeBeside } from './practice-ground'
import { reshapedGround } from './reshaped-ground'
import { uuids } from './small-course'

let drawn: Course[] | undefined

/** Drawn once; each world gets copies of whatever changes may reach. */
export function seedCourses(): Course[] {
  drawn ??= drawCourses()
  const copies = structuredClone(drawn.map(({ rows: _, scenery: __, ...course }) => course))
  return copies.map((course, index) => {
    const { rows, scenery } = drawn![index]!
    return { ...course, rows, ...(scenery && { scenery }) }
  })
}

function drawCourses(): Course[] {
  const club = (id: number, name: string, more?: Partial<Club>) =>
    newClub(uuids(900 + id)(), name, more)
  const heath = club(6, 'Great Heath Golf Club', {
    address: 'Club Drive 2',
    city: 'Heathbridge',
    favouritedBy: new Set(['player-1']),
  })
  const nines = club(4, 'Two Rivers Golf Club', { city: 'Alderford' })
  const links = club(1, 'Tesk Links')
  const nine = [4, 3, 4, 5, 4, 3, 4, 4, 5]
  const large = makeCourse(6, heath, greatHeathName, [], {
    ...drawGreatHeath(uuids(16)),
    designer: 'H. Caddow',
    altitudeM: 152,
    windTowardDeg: 65,
    look: { treeMix: '', teeMarker: 'log' },
  })
  const history = greatHeathHistory(large)
  const range = placeBeside(large.frame.center, 255, 612)
  return [
    { ...large, history, revision: history.length, groundBlocks: reshapedGround(large) },
    makeCourse(17, heath, 'Great Heath Practice Ground', [], {
      ...drawPracticeGround(range, 84, uuids(18)),
      isPractice: true,
    }),
    makeCourse(1, links, 'Tesk Links', [4, 3, 5]),
    makeCourse(2, club(2, 'Moorland Park'), 'Moorland Park', [4, 4, 3], { stage: 'waiting' }),
    makeCourse(3, club(3, 'Harbour View'), 'Harbour View', [3, 4, 4], { stage: 'preparing' }),
    makeCourse(4, nines, 'North Nine', nine, { isNine: true }),
    makeCourse(5, nines, 'South Nine', [...nine].reverse(), { isNine: true }),
    makeCourse(7, nines, 'East Nine', [4, 4, 3, 4, 5, 4, 3, 5, 4], { isNine: true }),
    makeCourse(8, club(8, 'Tesk by Night'), 'Tesk Links by Night', nine, {
      projectId: publishedCourseId,
      designer: 'Pia Player',
    }),
    ...listedCourses(),
  ]
}
