/** The challenges in the page's cache. Every write makes all of it stale. */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { challengesApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { serverRefetchInterval } from '../../frame/refetch-intervals'
import { leaderboardPageSize } from './challenge-texts'

export const challengesKey = ['challenges']

const refetchMs = 60_000

export function useCurrentChallenges() {
  const { isAuthenticated } = useAuth()
  return useQuery({
    queryKey: ['challenges', 'current', isAuthenticated],
    queryFn: () => challengesApi.current({ upcoming: true, recent: 5 }),
    refetchInterval: query => serverRefetchInterval(query) || refetchMs,
  })
}

export const useChallengeBoard = (challengeId: string, offset: number) =>
  useQuery({
    queryKey: ['challenges', 'leaderboard', challengeId, offset],
    queryFn: () => challengesApi.leaderboard(challengeId, { limit: leaderboardPageSize, offset }),
    refetchInterval: query => serverRefetchInterval(query) || refetchMs,
    placeholderData: keepPreviousData,
  })

export const useChallengeStandings = (seasonId: string) =>
  useQuery({
    queryKey: ['challenges', 'standings', seasonId],
    queryFn: () => challengesApi.standings(seasonId),
  })
