import { path, query } from './address'
import type { ServerClient } from './server-client'
import type {
  AdminEvent,
  CurrentTournaments,
  Division,
  DivisionRecord,
  EventRecord,
  EventSpecs,
  Leaderboard,
  Season,
  SeasonRecord,
  SeasonStandings,
  SettingsPreset,
  StartedRound,
  TournamentBranch,
  TournamentEvent,
  TournamentHandicaps,
  TournamentPlayer,
  TournamentSetup,
  TournamentSetupRecord,
} from './types/tournaments'

const tournaments = '/api/tournaments'
const admin = `${tournaments}/admin`

export const tournamentsEndpoints = ({
  optionalAuthRequest,
  publicRequest,
  signedIn,
}: ServerClient) => ({
  current: ({ upcoming = false }: { upcoming?: boolean } = {}) =>
    optionalAuthRequest<CurrentTournaments>(
      `${tournaments}/current${query({ upcoming: upcoming || null })}`,
    ),

  getEvent: (eventId: string) =>
    optionalAuthRequest<TournamentEvent>(tournaments + path`/events/${eventId}`),

  handicap: () => signedIn.get<TournamentHandicaps>(`${tournaments}/handicap`),

  enter: (divisionId: string) =>
    signedIn.post(tournaments + path`/event-divisions/${divisionId}/entries`),

  startRound: (entryId: string) =>
    signedIn.post<StartedRound>(tournaments + path`/entries/${entryId}/rounds`),

  leaderboard: (
    divisionId: string,
    { limit = 25, offset = 0 }: { limit?: number; offset?: number } = {},
  ) =>
    optionalAuthRequest<Leaderboard>(
      tournaments + path`/event-divisions/${divisionId}/leaderboard` + query({ limit, offset }),
    ),

  standings: (seasonId: string, branch: TournamentBranch) =>
    optionalAuthRequest<SeasonStandings>(
      tournaments + path`/seasons/${seasonId}/standings` + query({ branch }),
    ),

  player: (userId: string) =>
    optionalAuthRequest<TournamentPlayer>(tournaments + path`/players/${userId}`),

  settingsPresets: () => publicRequest<{ presets: SettingsPreset[] }>('/api/settings-presets'),

  adminSeasons: () => signedIn.get<{ seasons: Season[] }>(`${admin}/seasons`),

  adminCreateSeason: (record: SeasonRecord) => signedIn.post<Season>(`${admin}/seasons`, record),

  adminSetups: () => signedIn.get<{ setups: TournamentSetup[] }>(`${admin}/setups`),

  adminCreateSetup: (record: TournamentSetupRecord) => signedIn.post(`${admin}/setups`, record),

  adminUpdateSetup: (setupId: string, record: TournamentSetupRecord) =>
    signedIn.put(admin + path`/setups/${setupId}`, record),

  adminDivisions: (seasonId: string) =>
    signedIn.get<{ divisions: Division[] }>(admin + path`/seasons/${seasonId}/divisions`),

  adminCreateDivision: (record: DivisionRecord) => signedIn.post(`${admin}/divisions`, record),

  adminEvents: (seasonId: string) =>
    signedIn.get<{ events: AdminEvent[] }>(admin + path`/seasons/${seasonId}/events`),

  adminCreateEvent: (record: EventRecord) => signedIn.post(`${admin}/events`, record),

  adminUpdateEvent: (eventId: string, record: EventRecord) =>
    signedIn.put(admin + path`/events/${eventId}`, record),

  adminDeleteEvent: (eventId: string) => signedIn.delete(admin + path`/events/${eventId}`),

  adminPublishEvent: (eventId: string, courseVersionId?: string | null) =>
    signedIn.post(
      admin + path`/events/${eventId}/publish`,
      courseVersionId ? { courseVersionId } : {},
    ),

  adminEventSpecs: (eventId: string) =>
    signedIn.get<EventSpecs>(admin + path`/events/${eventId}/specs`),

  adminFinalizeEvent: (eventId: string, refinalize = false) =>
    signedIn.post(admin + path`/events/${eventId}/finalize`, { refinalize }),

  adminDisqualify: (entryId: string, reason: string) =>
    signedIn.post(admin + path`/entries/${entryId}/disqualify`, { reason }),

  adminReinstate: (entryId: string) => signedIn.post(admin + path`/entries/${entryId}/reinstate`),
})
