/** The player's statistics in the page's cache. */
import { useQuery } from '@tanstack/react-query'
import { statsApi } from '../../frame/api/server'

const minutes = 60_000

export const statsKey = ['stats']

export const useStatsOverview = () =>
  useQuery({ queryKey: ['stats', 'overview'], queryFn: () => statsApi.overview() })

export const useStrokesGained = () =>
  useQuery({ queryKey: ['stats', 'strokes-gained'], queryFn: () => statsApi.strokesGained() })

export const useHandicap = () =>
  useQuery({ queryKey: ['stats', 'handicap'], queryFn: () => statsApi.handicap() })

export const useRoundsSummary = (limit = 20, offset = 0) =>
  useQuery({
    queryKey: ['stats', 'rounds-summary', limit, offset],
    queryFn: () => statsApi.roundsSummary(limit, offset),
  })

export const useDrivingRangeSessions = (limit = 20, offset = 0) =>
  useQuery({
    queryKey: ['stats', 'driving-range-sessions', limit, offset],
    queryFn: () => statsApi.drivingRangeSessions(limit, offset),
  })

export const useClubDistances = () =>
  useQuery({ queryKey: ['stats', 'club-distances'], queryFn: () => statsApi.clubDistances() })

export const useWedgeMatrix = () =>
  useQuery({
    queryKey: ['stats', 'wedge-matrix'],
    queryFn: () => statsApi.wedgeMatrix(),
    staleTime: 5 * minutes,
  })

export const useClubShots = (clubCode: string | null | undefined) =>
  useQuery({
    queryKey: ['stats', 'club-shots', clubCode],
    queryFn: () => statsApi.clubShots(clubCode!),
    enabled: !!clubCode,
  })

/** The figures of one entry of the bag, over every session. */
export const useClubBuild = (entryId: string | null | undefined) =>
  useQuery({
    queryKey: ['stats', 'club-builds', entryId],
    queryFn: () => statsApi.clubBuild(entryId!),
    enabled: !!entryId,
  })

export const useSwingMetricTrend = () =>
  useQuery({ queryKey: ['stats', 'swing-metrics'], queryFn: () => statsApi.swingMetrics() })
