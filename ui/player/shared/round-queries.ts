/** A round or range session in the page's cache, and what changes to its shots make stale. */
import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { RoundDetail, ShotUpdate } from '../../../server/types/rounds'
import type { SwingMeasurement } from '../../../server/types/swing-measurement'
import { roundsApi } from '../../frame/api/server'
import { rebaseForm } from '../../frame/rebase-form'
import { serverRefetchInterval } from '../../frame/refetch-intervals'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { useWrite } from '../../frame/use-write'
import { tournamentsKey } from '../competitions/tournament-queries'
import { statsKey } from './stats-queries'
import { hasSwingNumbers } from './swing-measurements'

/** While the round is being played, and until the films and measurements of its last shots are in. */
const liveRefetchMs = 5000
const lastArrivalsMs = 300_000

export const roundKey = (roundId: string) => ['rounds', roundId]

const isGrowing = ({ completedAt }: RoundDetail['round']) =>
  !completedAt || Date.now() - Date.parse(completedAt) < lastArrivalsMs

/** The refetch interval of what belongs to a round or session. */
export const refetchOfRound =
  (detail: RoundDetail | undefined) => (query: Parameters<typeof serverRefetchInterval>[0]) =>
    detail?.round && isGrowing(detail.round) ? liveRefetchMs : serverRefetchInterval(query)

export const useRound = (roundId: string) =>
  useQuery({
    queryKey: roundKey(roundId),
    queryFn: () => roundsApi.get(roundId),
    enabled: !!roundId,
    refetchInterval: query => refetchOfRound(query.state.data)(query),
  })

export type SwingsByShot = ReadonlyMap<string, SwingMeasurement>

/** What the swing cameras measured of the round's shots. */
export function useSwingsByShot(roundId: string, detail: RoundDetail | undefined): SwingsByShot {
  const { data } = useQuery({
    queryKey: [...roundKey(roundId), 'swing-metrics'],
    queryFn: () => roundsApi.getSwingMetrics(roundId),
    enabled: !!detail?.round,
    refetchInterval: refetchOfRound(detail),
  })
  return useMemo(
    () => new Map(data?.swingMetrics.filter(hasSwingNumbers).map(swing => [swing.shotId, swing])),
    [data],
  )
}

/** A change to shots, done once their round shows it. Nobody waits for all the statistics. */
export function useShotWrite<Sent>(
  write: (sent: Sent) => Promise<unknown>,
  onDone: (sent: Sent) => void,
) {
  const cache = useQueryClient()
  const readStatistics = () => void cache.invalidateQueries({ queryKey: statsKey })
  return useWrite({
    write,
    stale: [['rounds']],
    onSaved: readStatistics,
    onFresh: onDone,
    onFailed: readStatistics,
  })
}

type ShotOfRound = { roundId: string; id: string }
type ShotEdit = { shot: ShotOfRound; before: ShotUpdate; update: ShotUpdate }

/** The whole shot is handed over, so a table can mix shots of several rounds. */
export const useUpdateShot = (onDone: (shotId: string) => void) =>
  useShotWrite(
    async ({ shot, before, update }: ShotEdit) => {
      // The table may have been read before another machine changed the shot.
      const { round } = await roundsApi.get(shot.roundId)
      const now = round.shots.find(({ id }) => id === shot.id)
      const { clubUsed, ignored, swingLength } = now ?? before
      const next = rebaseForm<ShotUpdate>(update, before, { clubUsed, ignored, swingLength })
      return roundsApi.updateShot(shot.roundId, shot.id, next)
    },
    ({ shot }) => onDone(shot.id),
  )

export const useDeleteShot = (onDone: (shotId: string) => void) =>
  useShotWrite(
    (shot: ShotOfRound) => roundsApi.deleteShot(shot.roundId, shot.id),
    shot => onDone(shot.id),
  )

/** A page that still shows the round keeps it, and would otherwise ask for it again. */
export async function forgetRound(cache: QueryClient, roundId: string): Promise<void> {
  cache.removeQueries({ queryKey: roundKey(roundId), type: 'inactive' })
  void cache.invalidateQueries({ queryKey: ['rounds'], refetchType: 'none' })
  // It may have counted in one, and toward the handicap there.
  void cache.invalidateQueries({ queryKey: tournamentsKey })
  await cache.invalidateQueries({ queryKey: statsKey })
}

/** A round or a session: the server deletes them alike. */
export function useDeleteRound(onDone: (roundId: string) => void) {
  const cache = useQueryClient()
  return useSingleMutation({
    mutationFn: (roundId: string) => roundsApi.delete(roundId),
    // Also when the player has left the page meanwhile.
    async onSuccess(_, roundId) {
      await forgetRound(cache, roundId)
      onDone(roundId)
    },
    // It may be deleted, and only the answer lost.
    onError: (_, roundId) => void forgetRound(cache, roundId),
  })
}
