/** What the apps report of themselves, and how administrators read it. */
import type { RouteGroup } from './routing'
import { insights } from './world/usage/insights'
import { searchLogs } from './world/usage/search-logs'

export const telemetryRoutes: RouteGroup = {
  everyone: {
    'POST /api/telemetry/batch': () => undefined,
    'POST /api/telemetry/client-logs': () => undefined,
  },
  admin: {
    'GET /api/telemetry/insights': ({ state, query }) =>
      insights(Number(query.get('days') ?? 30), query.get('includeDev') === 'true', state.courses),
    'GET /api/telemetry/logs': ({ state, query }) => searchLogs(state.logs, query),
  },
}
