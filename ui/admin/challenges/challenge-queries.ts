/** Challenge administration in the page's cache. Every write makes all of it stale. */
import { useQuery } from '@tanstack/react-query'
import { challengesApi } from '../../frame/api/server'

export const staleAfterChallengeChange = [['challenges']]

export const useAdminChallenges = () =>
  useQuery({ queryKey: ['challenges', 'admin'], queryFn: () => challengesApi.adminList() })

export const useFacilities = () =>
  useQuery({
    queryKey: ['challenges', 'facilities'],
    queryFn: () => challengesApi.adminFacilities(),
  })

export const useCourseCard = (courseId: string | null) =>
  useQuery({
    queryKey: ['challenges', 'card', courseId],
    queryFn: () => challengesApi.adminCourseCard(courseId!),
    enabled: courseId !== null,
  })

export const useChallengeBoard = (challengeId: string) =>
  useQuery({
    queryKey: ['challenges', 'leaderboard', challengeId],
    queryFn: () => challengesApi.leaderboard(challengeId, { limit: 50, offset: 0 }),
  })

export const useRecentRuns = (challengeId: string) =>
  useQuery({
    queryKey: ['challenges', 'runs', challengeId],
    queryFn: () => challengesApi.adminRuns(challengeId, 30),
  })
