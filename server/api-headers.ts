import { isTunnelAddress, tunnelHeaders } from '../bridge/tunnel'

export type ServerLogin = { apiBaseUrl: string; accessToken?: string | null }

/** The headers that every request to the maker's server carries. */
export function apiHeaders({ apiBaseUrl, accessToken }: ServerLogin): Record<string, string> {
  return {
    'Content-Type': 'application/json',
    ...(isTunnelAddress(apiBaseUrl) && tunnelHeaders),
    ...(accessToken && { Authorization: `Bearer ${accessToken}` }),
  }
}
