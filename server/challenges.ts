import { path, query } from './address'
import type { ServerClient } from './server-client'
import type {
  AdminChallenge,
  ChallengeBoard,
  ChallengeCourseCard,
  ChallengeRecord,
  ChallengeRun,
  ChallengeStandings,
  CurrentChallenges,
  StartedRun,
} from './types/challenges'

const challenges = '/api/challenges'
const admin = `${challenges}/admin`

export const challengesEndpoints = ({
  optionalAuthRequest,
  putOrDelete,
  signedIn,
}: ServerClient) => ({
  current: ({ upcoming = false, recent }: { upcoming?: boolean; recent?: number } = {}) =>
    optionalAuthRequest<CurrentChallenges>(
      `${challenges}/current${query({ upcoming: upcoming || null, recent: recent || null })}`,
    ),

  startRun: (challengeId: string) =>
    signedIn.post<StartedRun>(challenges + path`/${challengeId}/runs`),

  leaderboard: (
    challengeId: string,
    { limit = 25, offset = 0 }: { limit?: number; offset?: number } = {},
  ) =>
    optionalAuthRequest<ChallengeBoard>(
      challenges + path`/${challengeId}/leaderboard` + query({ limit, offset }),
    ),

  standings: (seasonId: string) =>
    optionalAuthRequest<ChallengeStandings>(challenges + path`/seasons/${seasonId}/standings`),

  setFavourite: (challengeId: string, on: boolean) =>
    putOrDelete(challenges + path`/${challengeId}/favourite`, on),

  adminList: () => signedIn.get<{ challenges: AdminChallenge[] }>(admin),

  adminFacilities: () =>
    signedIn.get<{ facilities: { id: string; name: string }[] }>(`${admin}/facilities`),

  adminCourseCard: (courseId: string) =>
    signedIn.get<ChallengeCourseCard>(admin + path`/courses/${courseId}/card`),

  adminCreate: (record: ChallengeRecord) => signedIn.post(admin, record),

  /** A published challenge takes only some of its fields. */
  adminUpdate: (challengeId: string, record: Partial<ChallengeRecord>) =>
    signedIn.put(admin + path`/${challengeId}`, record),

  adminDelete: (challengeId: string) => signedIn.delete(admin + path`/${challengeId}`),

  adminPublish: (challengeId: string, courseVersionId?: string | null) =>
    signedIn.post(
      admin + path`/${challengeId}/publish`,
      courseVersionId ? { courseVersionId } : {},
    ),

  adminDuplicate: (challengeId: string, record: { opensAt: string; closesAt: string | null }) =>
    signedIn.post(admin + path`/${challengeId}/duplicate`, record),

  adminFinalize: (challengeId: string, refinalize = false) =>
    signedIn.post(admin + path`/${challengeId}/finalize`, { refinalize }),

  adminRuns: (challengeId: string, limit = 50) =>
    signedIn.get<{ runs: ChallengeRun[] }>(admin + path`/${challengeId}/runs` + query({ limit })),

  adminRejectRun: (runId: string, reason: string) =>
    signedIn.post(admin + path`/runs/${runId}/reject`, { reason }),

  adminReinstateRun: (runId: string) => signedIn.post(admin + path`/runs/${runId}/reinstate`),
})
