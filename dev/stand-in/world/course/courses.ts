/** The courses of the directory, each in another state of readiness. */

import { once } from '../../../../course/once'
import { worldCentre } from '../../../course-rows/ground-heights'
import { lazily } from '../lazily'
import {
  type Club,
  type Course,
  greatHeathName,
  makeCourse,
  newClub,
  publishedCourseId,
} from './course'
import { drawGreatHeath } from './great-heath'
import { greatHeathHistory, greatHeathVersions } from './history'
import { listedCourses } from './listed-courses'
import { greatHeathDifferences } from './osm-differences'
import { drawPracticeGround, placeBeside } from './practice-ground'
import { reshapedGround } from './reshaped-ground'
import { drawSmallCourse, frameAt, uuids } from './small-course'

/** Drawn once; each world gets copies of whatever changes may reach. */
const smallCourses = once(drawSmallCourses)

export function seedCourses(): Course[] {
  const copies = structuredClone(smallCourses().map(({ rows: _, ...course }) => course))
  const others = copies.map((course, index) => ({ ...course, rows: smallCourses()[index]!.rows }))
  return [greatHeath(others[0]!.club), ...others]
}

function greatHeath(club: Club): Course {
  const drawn = once(() => drawGreatHeath(uuids(16)))
  const large = makeCourse(6, club, greatHeathName, [], {
    frame: frameAt(worldCentre),
    designer: 'H. Caddow',
    altitudeM: 152,
    windTowardDeg: 65,
    look: { treeMix: '', teeMarker: 'log' },
    revision: greatHeathVersions,
  })
  return lazily(large, {
    frame: () => drawn().frame,
    tees: () => drawn().tees,
    holes: () => drawn().holes,
    golf: () => drawn().golf,
    rows: () => drawn().rows,
    rocks: () => drawn().rocks,
    treeAreas: () => drawn().treeAreas,
    scenery: () => drawn().scenery,
    history: () => greatHeathHistory(large),
    osmDifferences: () => greatHeathDifferences(drawn().golf),
    groundBlocks: () => reshapedGround(large),
  })
}

function drawSmallCourses(): Course[] {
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
  const range = placeBeside(worldCentre, 255, 612)
  const north = makeCourse(4, nines, 'North Nine', nine, { isNine: true })
  const southOfIt = placeBeside(north.frame.center, 0, 560)
  const eastOfIt = placeBeside(north.frame.center, 1000, 0)
  const teskLinks = makeCourse(1, links, 'Tesk Links', [4, 3, 5])
  return [
    makeCourse(17, heath, 'Great Heath Practice Ground', [], {
      ...drawPracticeGround(range, 84, uuids(18)),
      isPractice: true,
    }),
    teskLinks,
    makeCourse(2, club(2, 'Moorland Park'), 'Moorland Park', [4, 4, 3], { stage: 'waiting' }),
    makeCourse(3, club(3, 'Harbour View'), 'Harbour View', [3, 4, 4], { stage: 'preparing' }),
    north,
    makeCourse(5, nines, 'South Nine', [], {
      ...drawSmallCourse(southOfIt, [...nine].reverse(), uuids(10)),
      isNine: true,
    }),
    makeCourse(7, nines, 'East Nine', [], {
      ...drawSmallCourse(eastOfIt, [4, 4, 3, 4, 5, 4, 3, 5, 4], uuids(11)),
      isNine: true,
    }),
    makeCourse(8, club(8, 'Tesk by Night'), 'Tesk Links by Night', [], {
      // On the real course, which it can join.
      ...drawSmallCourse(teskLinks.frame.center, nine, uuids(9)),
      projectId: publishedCourseId,
      designer: 'Pia Player',
    }),
    ...listedCourses(),
  ]
}
