import { path, query } from './address'
import type { ServerClient } from './server-client'
import type { RecordStatus, RoundDetail, ServerClip, ShotUpdate } from './types/rounds'
import type { Page, RoundSummary } from './types/stats'
import type { SwingMeasurement } from './types/swing-measurement'

export const roundsEndpoints = ({ signedIn }: ServerClient) => ({
  list: (limit = 20, offset = 0, completed?: boolean) =>
    signedIn.get<Page<RoundSummary>>(`/api/rounds${query({ limit, offset, completed })}`),

  get: (roundId: string) => signedIn.get<RoundDetail>(path`/api/rounds/${roundId}`),

  delete: (roundId: string) => signedIn.delete(path`/api/rounds/${roundId}`),

  getRecordStatus: (roundId: string) =>
    signedIn.get<RecordStatus>(path`/api/rounds/${roundId}/record`),

  updateShot: (roundId: string, shotId: string, update: ShotUpdate) =>
    signedIn.patch(path`/api/rounds/${roundId}/shots/${shotId}`, update),

  deleteShot: (roundId: string, shotId: string) =>
    signedIn.delete(path`/api/rounds/${roundId}/shots/${shotId}`),

  setShotsIgnored: (roundId: string, shotIds: string[], ignored: boolean) =>
    signedIn.patch(path`/api/rounds/${roundId}/shots`, { shotIds, ignored }),

  getClips: (roundId: string) =>
    signedIn.get<{ clips: ServerClip[] }>(path`/api/rounds/${roundId}/clips`),

  getSwingMetrics: (roundId: string) =>
    signedIn.get<{ swingMetrics: SwingMeasurement[] }>(path`/api/rounds/${roundId}/swing-metrics`),
})
