/** One course of the directory, with everything the server keeps of it. */

import type { OsmElement } from '../../../../course/catalogs/osm-element'
import type { Surroundings } from '../../../../course/draft/changes/draft-change'
import type { Point } from '../../../../course/geometry/point'
import type { SourceUnit } from '../../../../course/sources/document/prepared-sources'
import type { OsmDifference } from '../../../../server/types/course-history'
import type { ElevationSourceGroup } from '../../../../server/types/directory'
import type { StoredGroundBlock } from '../../../../server/types/directory-course'
import type { CanvasPlan, Ring } from '../../../../server/types/place'
import { groundHeight } from '../../../terrain-tools/ground'
import { notFound } from '../../refusal'
import { daysAgo } from '../calendar'
import type { Row } from '../row'
import type { CourseTee } from './card'
import type { StoredHole } from './furnish-hole'
import { type Alignment, notAligned } from './keep-alignment'
import { type DrawnCourse, drawSmallCourse, uuids } from './small-course'

export type Course = DrawnCourse & {
  id: string
  club: Club
  name: string
  /** `waiting` has no terrain; `preparing` becomes ready while its map is asked for. */
  stage: 'ready' | 'waiting' | 'preparing'
  isNine: boolean
  isPractice: boolean
  /** A player's, which nobody else finds. */
  ownerId: string | null
  /** The published course that was made with the editor project. */
  projectId: string | null
  designer: string | null
  altitudeM: number | null
  windTowardDeg: number | null
  hasCard: boolean
  look: Record<string, string>
  revision: number
  /** Published versions, newest first. */
  history: Row[]
  /** Where it is no longer as the map has it. */
  osmDifferences: OsmDifference[]
  groundBlocks: StoredGroundBlock[]
  alignment: Alignment
  /** Those that were taken off the card. */
  formerTees: CourseTee[]
  /** What players set or placed that no row of the map holds. */
  units: SourceUnit[]
  /** Rows as they were before players changed them or took them off. */
  formerRows: FormerRow[]
  formerClubs: Club[]
  formerCards: Card[]
  /** Trees, tree areas and rocks as they were, by the version that changed them. */
  formerPlants: Map<number, FormerPlants>
  /** Corrections of the card, by table, row and field. */
  cardFields: Map<string, unknown>
  /** Drafts by account. */
  drafts: Map<string, { baseRevision: string; batches: object[][]; updatedAt: string }>
  /** Replies by publish id and account, so that a repeated changeset is taken once. */
  published: Map<string, object>
  mapPolls: number
  /** How often its freshness was asked for. */
  osmLooks: number
  terrain: TerrainState
}

export type StoredRow = OsmElement | SourceUnit

/** A row as it was before a change; of a road, maybe that of the bridge that is named. */
export type FormerRow = { table: string; place: number; row: StoredRow; bridge?: string }

export type Plants = Pick<Course, 'rows' | 'treeAreas' | 'rocks'>

/** What stood before a version, and the ids that its areas and rocks got for the names in the draft. */
export type FormerPlants = Plants & { ids: Map<string, string> }

export type Card = Pick<DrawnCourse, 'holes' | 'tees'> & { hasCard: boolean }

type TerrainState = {
  /** Elevation data that players brought themselves. */
  datasets: ElevationSourceGroup[]
  /** Whether ground, water and trees were measured round it. */
  isMeasured: { ground: boolean; water: boolean; trees: boolean }
  /** What was seen from the course, as rings. */
  view: { detail: Ring; horizon: Ring } | null
  /** Whether it lies where it was drawn, which its pictures show. */
  hasFirstGround: boolean
  /** Where players moved it to. */
  footprint: (CanvasPlan & { widthMeters: number; lengthMeters: number }) | null
  surroundings: Surroundings | null
}

export type Club = {
  id: string
  name: string
  address: string
  city: string
  favouritedBy: Set<string>
}

/** The course on which the world's players, tournaments and support mails meet. */
export const greatHeathName = 'Great Heath'
export const greatHeathBuild = '0006b1d7-great-heath'

/** The editor project names plugins by the start of this id. */
export const publishedCourseId = '3f2a9c1b-77aa-4000-8000-000000000001'

export const seedVersion = (id: string): Row => ({
  id,
  version: 1,
  source: 'seed',
  author: 'Tesk Golf',
  publishedAt: daysAgo(420, 10),
  changes: [],
})

const place: Point = [8.95, 49.17]

export const newClub = (id: string, name: string, more: Partial<Club> = {}): Club => ({
  id,
  name,
  address: '1 Fairway Road',
  city: 'Teskmouth',
  favouritedBy: new Set(),
  ...more,
})

export function makeCourse(
  family: number,
  club: Club,
  name: string,
  pars: number[],
  more: Partial<Course> = {},
): Course {
  const nextId = uuids(family)
  const id = nextId()
  const isReady = more.stage !== 'waiting'
  // Side by side in rows, so that no two lie on the same ground.
  const center: Point = more.frame?.center ?? [
    place[0] + (family % 12) * 0.05,
    place[1] + Math.floor(family / 12) * 0.03,
  ]
  return {
    id,
    club,
    name,
    stage: 'ready',
    isNine: false,
    isPractice: false,
    ownerId: null,
    projectId: null,
    designer: 'A. Tesk',
    altitudeM: Math.round(groundHeight(...center)),
    windTowardDeg: null,
    hasCard: true,
    ...(more.frame ? undefined : drawSmallCourse(center, pars, nextId)),
    look: {},
    revision: 1,
    history: [seedVersion(nextId())],
    osmDifferences: [],
    groundBlocks: [],
    alignment: notAligned(),
    formerTees: [],
    units: [],
    formerRows: [],
    formerClubs: [],
    formerCards: [],
    formerPlants: new Map(),
    cardFields: new Map(),
    drafts: new Map(),
    published: new Map(),
    mapPolls: 0,
    osmLooks: 0,
    ...more,
    terrain: {
      datasets: [],
      isMeasured: { ground: isReady, water: isReady, trees: isReady },
      view: null,
      hasFirstGround: true,
      footprint: null,
      surroundings: null,
      ...more.terrain,
    },
  } as Course
}

export const latLon = ({
  frame: {
    center: [lon, lat],
  },
}: Pick<Course, 'frame'>) => ({ lat, lon })

type Courses = { courses: readonly Course[]; labelCourses: readonly { course: Course }[] }

export function findCourse(state: Courses, id: string | null | undefined): Course {
  const isMeant = (course: Course) => course.id === id?.toLowerCase()
  const found =
    state.courses.find(isMeant) ?? state.labelCourses.find(({ course }) => isMeant(course))?.course
  if (!found) throw notFound('Course')
  return found
}

/** The holes of a course, or of two nines played one after the other. */
export function holesPlayed(front: Course, back: Course | null): StoredHole[] {
  const behind = (back?.holes ?? []).map(hole => {
    const number = hole.number + front.holes.length
    return { ...hole, number, layout: { ...hole.layout, holeNumber: number } }
  })
  return [...front.holes, ...behind]
}

/** A field of the card as corrected, else as it was seeded. */
export const cardField = <Value>(
  course: Course,
  table: string,
  rowId: string,
  field: string,
  seed: Value,
): Value => {
  const key = `${table}:${rowId}:${field}`
  return course.cardFields.has(key) ? (course.cardFields.get(key) as Value) : seed
}

/** A hole's par as corrected. */
export const parOfHole = (course: Course, { id, par }: Pick<StoredHole, 'id' | 'par'>) =>
  cardField<number | null>(course, 'holes', id, 'par', null) ?? par

/** A tee's colour as corrected. */
export const colorOfTee = (course: Course, { id, colorHex }: CourseTee) =>
  cardField(course, 'tees', id, 'colorHex', colorHex)

/** What the card says of the course itself, with the corrections made to it. */
export function courseFields(course: Course) {
  const { id, name, altitudeM, windTowardDeg, designer } = course
  const field = <Value>(key: string, seed: Value) => cardField(course, 'courses', id, key, seed)
  return {
    name: field('name', name),
    altitudeM: field('altitudeM', altitudeM),
    windTowardDeg: field('windTowardDeg', windTowardDeg),
    designer: field('designer', designer),
  }
}

/** Holes that players added have random ids. */
export const yardageRowId = (holeId: string, { row }: Pick<CourseTee, 'row'>) =>
  holeId.replace(/-4[\da-f]{3}-/, `-4${String(row + 1).padStart(3, '0')}-`)

/** What a tee's card says of a hole. */
export const yardsOf = (course: Course, hole: StoredHole, teeName: string): number => {
  const tee = course.tees.find(({ name }) => name === teeName)
  if (!tee) return hole.yardages[teeName] ?? 0
  // Other tees that are made one keep what was typed for them.
  const isCombo = tee.isCombo && cardField(course, 'tees', tee.id, 'isCombo', true)
  const ownRow = yardageRowId(hole.id, tee)
  const fromId = cardField<string | null>(course, 'hole_tees', ownRow, 'playsFromTeeId', null)
  const playedFrom = (isCombo && course.tees.find(({ id }) => id === fromId)) || tee
  const seed = hole.yardages[playedFrom.seedName ?? playedFrom.name] ?? 0
  return cardField(course, 'hole_tees', yardageRowId(hole.id, playedFrom), 'yardage', seed)
}
