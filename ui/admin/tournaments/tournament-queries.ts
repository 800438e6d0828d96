/** Tournament administration in the page's cache, and what its writes make stale. */
import { useQuery } from '@tanstack/react-query'
import { tournamentsApi } from '../../frame/api/server'

export const seasonsKey = ['tournaments', 'seasons']
export const setupsKey = ['tournaments', 'setups']
export const divisionsKey = (seasonId: string) => ['tournaments', 'divisions', seasonId]
export const eventsKey = (seasonId: string) => ['tournaments', 'events', seasonId]

/** What players see of events and their results. */
const players = ['current', 'leaderboard', 'standings'].map(part => ['tournaments', part])

export const staleAfterEventChange = (seasonId: string) => [eventsKey(seasonId), ...players]
export const staleAfterVerdict = players

export const useSeasons = () =>
  useQuery({ queryKey: seasonsKey, queryFn: () => tournamentsApi.adminSeasons() })

export const useSetups = () =>
  useQuery({ queryKey: setupsKey, queryFn: () => tournamentsApi.adminSetups() })

export const useSettingsPresets = () =>
  useQuery({ queryKey: ['settingsPresets'], queryFn: () => tournamentsApi.settingsPresets() })

export const useDivisions = (seasonId: string) =>
  useQuery({
    queryKey: divisionsKey(seasonId),
    queryFn: () => tournamentsApi.adminDivisions(seasonId),
  })

export const useSeasonEvents = (seasonId: string) =>
  useQuery({ queryKey: eventsKey(seasonId), queryFn: () => tournamentsApi.adminEvents(seasonId) })

export const useEventSpecs = (eventId: string, isDraft: boolean) =>
  useQuery({
    queryKey: ['tournaments', 'specs', eventId],
    queryFn: () => tournamentsApi.adminEventSpecs(eventId),
    enabled: !isDraft,
  })

/** The first page of a division's leaderboard. */
export const useEventEntries = (eventDivisionId: string) =>
  useQuery({
    queryKey: ['tournaments', 'leaderboard', eventDivisionId],
    queryFn: () => tournamentsApi.leaderboard(eventDivisionId),
  })
