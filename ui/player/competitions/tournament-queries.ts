/** The tournaments in the page's cache. Registering or starting a round makes all of it stale. */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { TournamentBranch } from '../../../server/types/tournaments'
import { tournamentsApi } from '../../frame/api/server'
import { useAuth } from '../../frame/auth-provider'
import { serverRefetchInterval } from '../../frame/refetch-intervals'

export const tournamentsKey = ['tournaments']
export const tournamentLeaderboardPageSize = 25

export function useCurrentTournaments() {
  const { isAuthenticated } = useAuth()
  return useQuery({
    queryKey: ['tournaments', 'current', isAuthenticated],
    queryFn: () => tournamentsApi.current({ upcoming: true }),
  })
}

export function useTournamentHandicaps() {
  const { isAuthenticated } = useAuth()
  return useQuery({
    queryKey: ['tournaments', 'handicap'],
    queryFn: () => tournamentsApi.handicap(),
    enabled: isAuthenticated,
  })
}

export const useDivisionLeaderboard = (divisionId: string, offset: number) =>
  useQuery({
    queryKey: ['tournaments', 'leaderboard', divisionId, offset],
    queryFn: () =>
      tournamentsApi.leaderboard(divisionId, { limit: tournamentLeaderboardPageSize, offset }),
    refetchInterval: query => serverRefetchInterval(query) || 60_000,
    placeholderData: keepPreviousData,
  })

export const useTournamentPlayer = (userId: string) =>
  useQuery({
    queryKey: ['tournaments', 'player', userId],
    queryFn: () => tournamentsApi.player(userId),
  })

export const useSeasonStandings = (seasonId: string, branch: TournamentBranch) =>
  useQuery({
    queryKey: ['tournaments', 'standings', seasonId, branch],
    queryFn: () => tournamentsApi.standings(seasonId, branch),
  })
