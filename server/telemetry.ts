import { filled, query } from './address'
import type { ServerClient } from './server-client'
import type { LogSearch, LogSearchReply, TelemetryInsights } from './types/telemetry'

export const telemetryEndpoints = ({ signedIn }: ServerClient) => ({
  insights: (days: number, includeDev: boolean) =>
    signedIn.get<TelemetryInsights>(`/api/telemetry/insights${query({ days, includeDev })}`),

  logs: (search: LogSearch) =>
    signedIn.get<LogSearchReply>(`/api/telemetry/logs${query(filled(search))}`),
})
