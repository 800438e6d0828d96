/**
 * Copies of real courses on which deep rough is labelled. They are listed nowhere, so changes to
 * them reach nobody who plays.
 */
import { closeRing, ringBounds } from '../../../../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../../../../course/geometry/canvas-projection'
import type { Point, Ring } from '../../../../course/geometry/point'
import { ringArea } from '../../../../course/geometry/ring-area'
import { simplifyRing } from '../../../../course/geometry/simplify-line'
import type { GolfShape } from '../../../../course/sources/golf/golf-shape'
import type { DeepRoughLabel } from '../../../../server/types/deep-rough-labels'
import { daysAgo } from '../calendar'
import { type Course, greatHeathName, makeCourse } from './course'
import { lonLatOn, oval, uuids } from './small-course'

export type LabelCourse = {
  course: Course
  sourceId: string
  record: Omit<DeepRoughLabel, 'courseId' | 'name' | 'pieces' | 'areaHa' | 'thumbnail'>
}

export const labelConvention = {
  convention: 'unmown-v2',
  conventionNote: [
    'Deep rough is whatever grows as it likes: heather, fescue and long grass that no mower reaches in summer.',
    '',
    '- It begins where the ball would be lost rather than played.',
    '- Woods are no deep rough, but the grass before them is.',
    '- Leave out single tufts below 20 square metres.',
    '- Paths cut through it; ditches do not.',
  ].join('\n'),
}

const firstFamily = 9500

export function labelCourse(
  source: Course,
  index: number,
  record: Partial<LabelCourse['record']> = {},
): LabelCourse {
  const { club, name, isNine, stage, frame, rows, rocks, treeAreas, scenery } = source
  const isImported = !!record.importedAt
  const drawn = source.golf.some(({ kind }) => kind === 'deepRough')
    ? source.golf
    : [...source.golf, ...draftedRough(source, uuids(firstFamily + 100 + index))]
  const golf = isImported ? drawn : source.golf.filter(({ kind }) => kind !== 'deepRough')
  return {
    sourceId: source.id,
    course: makeCourse(firstFamily + index, club, name, [], {
      ...{ isNine, stage, frame, rows, rocks, treeAreas, scenery },
      tees: structuredClone(source.tees),
      holes: structuredClone(source.holes),
      golf: structuredClone(golf),
      look: { ...source.look },
    }),
    record: {
      status: 'draft',
      datasetWorld: null,
      confidence: null,
      importedAt: null,
      reviewedAt: null,
      reviewedBy: null,
      sourceName: null,
      notes: null,
      ...record,
    },
  }
}

export function seedLabelCourses(courses: Course[]): LabelCourse[] {
  const rows: [courseName: string, record: Partial<LabelCourse['record']>][] = [
    [
      greatHeathName,
      {
        status: 'reviewed',
        datasetWorld: 951,
        confidence: 'high',
        importedAt: daysAgo(40),
        reviewedAt: daysAgo(31),
        reviewedBy: 'Ada Admin',
        sourceName: 'the summer survey flight',
        notes:
          'The heather on the 13th was cut the week before the flight.\nIt counts all the same.',
      },
    ],
    [
      'Tesk Links',
      {
        datasetWorld: 952,
        confidence: 'medium',
        importedAt: daysAgo(12),
        sourceName: 'draft of the third model',
      },
    ],
    ['North Nine', { status: 'reviewed', importedAt: daysAgo(90), reviewedAt: daysAgo(88) }],
    ['Moorland Park', {}],
  ]
  return rows.flatMap(([name, record], index) => {
    const source = courses.find(course => course.name === name)
    return source ? [labelCourse(source, index, record)] : []
  })
}

/** Tall grass between neighbouring holes. */
function draftedRough({ frame, holes }: Course, nextId: () => string): GolfShape[] {
  const project = makeCanvasProjector(frame, frame.canvasSize)
  const middles = holes.map(({ line }): Point => {
    const [from, to] = [line[0]!, line.at(-1)!].map(([lon, lat]) => project(lon, lat))
    return [(from![0] + to![0]) / 2, (from![1] + to![1]) / 2]
  })
  const toLonLat = lonLatOn(frame)
  return middles.slice(1).map(([x, y], index): GolfShape => {
    const gap = x - middles[index]![0]
    const ring = oval([x - gap / 2, y], Math.abs(gap) * 0.16, 60 + (index % 3) * 25)
    return {
      id: nextId(),
      kind: 'deepRough',
      measured: 'lidar',
      rings: [{ role: 'whole', points: toLonLat(ring) }],
    }
  })
}

const played = ['fairway', 'green', 'tee', 'bunker']

/** The label as it stands now, with what has been drawn on the course since. */
export function labelOf({ course, record }: LabelCourse): DeepRoughLabel {
  const project = makeCanvasProjector(course.frame, course.frame.canvasSize)
  const ringsOf = (kinds: string[]): Ring[] =>
    course.golf
      .filter(({ kind, removed }) => kinds.includes(kind) && !removed)
      .flatMap(({ rings }) => rings)
      .map(({ points }) => points.map(([lon, lat]) => project(lon, lat)))
  const shapes = course.golf.filter(({ kind, removed }) => kind === 'deepRough' && !removed)
  const label = ringsOf(['deepRough'])
  const areaOf = (ring: Ring) => Math.abs(ringArea(ring))
  const holes = shapes.flatMap(({ rings }) => rings.map(({ role }) => role === 'inner'))
  const areaM2 = label.reduce(
    (sum, ring, index) => sum + (holes[index] ? -areaOf(ring) : areaOf(ring)),
    0,
  )
  return {
    ...record,
    courseId: course.id,
    name: course.name,
    pieces: shapes.length,
    areaHa: areaM2 / 10_000,
    thumbnail: label.length > 0 ? thumbnailOf(ringsOf(played), label) : null,
  }
}

const thumbnailSize = 100

function thumbnailOf(play: Ring[], label: Ring[]): DeepRoughLabel['thumbnail'] {
  const { minX: left, minY: top, maxX, maxY } = ringBounds([...play, ...label].flat())
  const [width, height] = [maxX - left, maxY - top]
  const scale = thumbnailSize / Math.max(width, height)
  const path = (rings: Ring[]) =>
    rings
      .map(ring => closeRing(simplifyRing(ring, 0.3 / scale)))
      .map(ring => ring.map(([x, y]) => [(x - left) * scale, (y - top) * scale]))
      .map(
        ring => `M${ring.map(point => point.map(value => value.toFixed(1)).join(' ')).join('L')}Z`,
      )
      .join('')
  const viewBox = `0 0 ${(width * scale).toFixed(1)} ${(height * scale).toFixed(1)}`
  return { viewBox, play: path(play), label: path(label) }
}
