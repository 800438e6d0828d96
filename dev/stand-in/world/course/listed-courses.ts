/** Courses that the directory only lists, to search, filter, page through and merge. */
import { type Course, makeCourse, newClub } from './course'
import { uuids } from './small-course'

type Listing = [
  club: string,
  course: string,
  city: string,
  holes: 9 | 18 | 12,
  designer: string | null,
  more?: Partial<Course>,
]

const built: Partial<Course> = { stage: 'ready' }

const rows: Listing[] = [
  ['Royal Teskmouth', 'Old Course', 'Teskmouth', 18, 'W. Larkhill', built],
  ['Royal Teskmouth', 'New Course', 'Teskmouth', 18, 'W. Larkhill'],
  ['Royal Teskmouth', 'The Warren', 'Teskmouth', 9, null],
  // One course that two players listed, and its club twice as well.
  ['Millbrook Golf Club', 'Millbrook', 'Millbrook', 18, 'H. Caddow', built],
  ['Millbrook GC', 'Millbrook Golf Course', 'Millbrook', 18, null],
  ['Golf Club Millbrook', 'Mill Brook Course', 'Millbrook', 18, 'Caddow', { hasCard: false }],
  ['Oakminster Park', 'Oakminster Park', 'Oakminster', 18, 'S. Vennel', built],
  ['Alderford Meadows', 'Alderford Meadows', 'Alderford', 9, null],
  ['Port Saltby Links', 'Championship', 'Port Saltby', 18, 'J. Orme', built],
  ['Port Saltby Links', 'Ladies Links', 'Port Saltby', 9, null],
  ['Westering Hills', 'Westering Hills', 'Westering', 18, 'S. Vennel'],
  ['Grayling Water', 'Grayling Water', 'Grayling', 18, 'J. Orme'],
  ['Upper Moor', 'Upper Moor', 'Upper Moor', 12, null],
  ['Cairnhope', 'Castle Course', 'Cairnhope', 18, 'W. Larkhill'],
  ['Stonebeck Valley', 'Stonebeck Valley', 'Stonebeck', 18, 'A. Tesk'],
  ['Norhaven Golf Club', 'Norhaven', 'Norhaven', 18, null],
  // It can't be built before somebody draws it.
  ['Little Heath', 'Little Heath', 'Heathbridge', 9, null, { golf: [] }],
  ['Harrow Lane', 'Harrow Lane', 'Heathbridge', 9, null, { hasCard: false }],
  ['Brackenfield', 'Brackenfield', 'Westering', 18, 'H. Caddow'],
  ['Saltmarsh', 'Saltmarsh', 'Port Saltby', 18, 'J. Orme'],
  ['The Sanctuary at Seven Oaks', 'Forest Course', 'Oakminster', 18, 'S. Vennel'],
  ['Stonebeck Valley', 'Academy Course', 'Stonebeck', 9, null],
]

const pars = [4, 5, 3, 4, 4, 3, 5, 4, 4, 4, 3, 5, 4, 4, 4, 3, 4, 5]

export function listedCourses(): Course[] {
  const clubs = new Map<string, Course['club']>()
  const courses = rows.map(([clubName, name, city, holes, designer, more], index) => {
    const club = clubs.get(clubName) ?? newClub(uuids(960 + index)(), clubName, { city })
    clubs.set(clubName, club)
    const course = makeCourse(24 + index, club, name, pars.slice(0, holes), {
      stage: 'waiting',
      designer,
      ...more,
    })
    if (course.hasCard) return course
    // It is played by what was measured, and nobody has rated it.
    const tees = course.tees.map(tee => ({ ...tee, men: null, women: null }))
    return { ...course, tees }
  })
  const range = newClub(uuids(990)(), 'Riverside Driving Range', { city: 'Alderford' })
  courses.push(
    makeCourse(50, range, 'Riverside Driving Range', [3], {
      isPractice: true,
      ownerId: 'player-1',
      stage: 'waiting',
    }),
  )
  return courses
}
