/** Everything the stand-in server remembers. `kept-state.ts` brings it from one start to the next. */
import { randomUUID } from 'node:crypto'
import { type Account, seedAccounts } from './world/accounts'
import { seedTerrain, type TerrainCache } from './world/built-terrain'
import { type Challenges, seedChallenges } from './world/competitions/challenges'
import { seedTournaments, type Tournaments } from './world/competitions/tournaments'
import type { Course } from './world/course/course'
import { seedCourses } from './world/course/courses'
import { type LabelCourse, seedLabelCourses } from './world/course/label-courses'
import { seedTowns, type Town } from './world/course/regions'
import { lazily } from './world/lazily'
import { seedAnnouncements, seedReleaseNotes } from './world/news'
import { type StoredRound, seedSeason } from './world/players/season'
import { type PublishedCourse, seedPublishedCourses } from './world/published-courses'
import type { Row } from './world/row'
import { type Asset, seedAssets } from './world/seed-assets'
import { type SupportState, seedSupport } from './world/support/conversations'
import { type StoredLine, weekOfLogs } from './world/usage/logs'

export type State = {
  accounts: Account[]
  announcements: Row[]
  releaseNotes: Row[]
  courses: Course[]
  publishedCourses: PublishedCourse[]
  towns: Town[]
  /** The game packages that are built, by the name of their file. */
  packages: Set<string>
  rounds: StoredRound[]
  tournaments: Tournaments
  challenges: Challenges
  support: SupportState
  logs: StoredLine[]
  labelCourses: LabelCourse[]
  /** Listings that became part of another, by their ids, with the ids of the rounds played on them. */
  mergedListings: Map<string, { course: Course; rounds: string[] }>
  /** What became of designs of the editor project, by their ids. */
  conversions: Map<string, { id: string; kept: boolean }>
  uploads: Files
  /** What was said of a file when its address was asked for, by key. */
  announcedUploads: Map<string, { contentType: string; bytes: number }>
  assets: Asset[]
  /** What players brought over from converted courses: by course, then by instance. */
  assetPlacements: Map<string, Map<string, object>>
  terrain: TerrainCache
  /** Gives the ids of new rows. */
  nextId(kind: string): string
}

/** What somebody uploaded, by key. */
export type Files = {
  get(key: string): Uint8Array | undefined
  set(key: string, bytes: Uint8Array): void
}

export function seedState(): State {
  const uploads = new Map<string, Uint8Array>()
  const courses = seedCourses()
  const state = {
    accounts: seedAccounts(),
    announcements: seedAnnouncements(),
    releaseNotes: seedReleaseNotes(),
    courses,
    publishedCourses: seedPublishedCourses(courses),
    towns: seedTowns(),
    // Of the large course a package was built long ago.
    packages: new Set([courses[0]!.id]),
    mergedListings: new Map(),
    conversions: new Map(),
    uploads,
    announcedUploads: new Map(),
    assets: seedAssets(uploads),
    assetPlacements: new Map(),
    terrain: seedTerrain(courses),
    // Logins name their players: a later world must not give one of these ids to somebody else.
    nextId: (kind: string) => `${kind}-${randomUUID()}`,
  }
  const whole: State = lazily(state, {
    rounds: () => seedSeason(courses),
    tournaments: () => seedTournaments(courses),
    challenges: () => seedChallenges(courses),
    support: seedSupport,
    logs: () => weekOfLogs(courses, whole.rounds),
    labelCourses: () => seedLabelCourses(courses),
  })
  return whole
}
