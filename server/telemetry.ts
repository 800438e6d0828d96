import { filled, query } from './address'
import type { ServerClient } from './server-client'
import type { LogSearch, LogSearchReply, TelemetryInsights } from './types/telemetry'

// Launcher and pages send these by themselves: a refused login must not end the session.
export const telemetryBatchAddress = '/api/telemetry/batch'
export const clientLogsAddress = '/api/telemetry/client-logs'

export const telemetryEndpoints = ({ signedIn }: ServerClient) => ({
  insights: (days: number, includeDev: boolean) =>
    signedIn.get<TelemetryInsights>(`/api/telemetry/insights${query({ days, includeDev })}`),

  logs: (search: LogSearch) =>
    signedIn.get<LogSearchReply>(`/api/telemetry/logs${query(filled(search))}`),
})
