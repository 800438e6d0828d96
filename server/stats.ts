import { path, query } from './address'
import type { ServerClient } from './server-client'
import type {
  ClubBuildStats,
  ClubDistance,
  ClubShot,
  Handicap,
  Page,
  RangeSessionSummary,
  RoundSummary,
  StatsOverview,
  StrokesGained,
  SwingTrendRow,
  WedgeRow,
} from './types/stats'

export const statsEndpoints = ({ signedIn }: ServerClient) => ({
  overview: () => signedIn.get<StatsOverview>('/api/stats/overview'),
  strokesGained: () => signedIn.get<StrokesGained>('/api/stats/strokes-gained'),
  handicap: () => signedIn.get<Handicap>('/api/stats/handicap'),

  roundsSummary: (limit = 20, offset = 0) =>
    signedIn.get<Page<RoundSummary>>(`/api/stats/rounds-summary${query({ limit, offset })}`),

  clubDistances: () => signedIn.get<{ items: ClubDistance[] }>('/api/stats/club-distances'),
  wedgeMatrix: () => signedIn.get<{ rows: WedgeRow[] }>('/api/stats/wedge-matrix'),

  drivingRangeSessions: (limit = 20, offset = 0) =>
    signedIn.get<Page<RangeSessionSummary>>(
      `/api/stats/driving-range-sessions${query({ limit, offset })}`,
    ),

  clubShots: (club: string) =>
    signedIn.get<{ items: ClubShot[] }>(`/api/stats/club-shots${query({ club })}`),

  /** `club` is the id of a bag entry, not a club code. */
  clubBuild: (club: string) => signedIn.get<ClubBuildStats>(path`/api/stats/club-builds/${club}`),

  swingMetrics: (limit = 200, offset = 0) =>
    signedIn.get<{ items: SwingTrendRow[] }>(`/api/stats/swing-metrics${query({ limit, offset })}`),
})
