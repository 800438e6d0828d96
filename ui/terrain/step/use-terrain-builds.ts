import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { serverRefetchInterval } from '../../frame/refetch-intervals'
import { useStoreValue } from '../../frame/value-store'
import { planKey, terrainBuildQuery } from '../terrain-queries'
import type { TerrainJobs } from './terrain-jobs'
import type { FootprintPlace } from './use-footprint-place'

const refetchPicturesMs = 5000

export type TerrainBuilds = ReturnType<typeof useTerrainBuilds>

/** The terrain that is built where the footprint rests, and at the course's own place. */
export function useTerrainBuilds(jobs: TerrainJobs, place: FootprintPlace) {
  const { stored, resting, isShownElsewhere, isRestingElsewhere } = place
  const picturesAsked = useStoreValue(jobs.picturesAsked)
  // The server fetches those of the course's own footprint alone.
  const isAwaitingPictures = picturesAsked !== null && !isRestingElsewhere
  const read = useQuery({
    ...terrainBuildQuery(jobs.directoryId, resting),
    refetchInterval: query =>
      isAwaitingPictures && !query.state.data?.hasOverlays
        ? refetchPicturesMs
        : serverRefetchInterval(query),
  })
  const { data: build, dataUpdatedAt, errorUpdatedAt } = read
  const { data: storedBuild } = useQuery({
    ...terrainBuildQuery(jobs.directoryId, stored),
    enabled: isShownElsewhere,
  })
  const storedKey = planKey(stored)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer is a reason to look
  useEffect(() => {
    if (!isRestingElsewhere) jobs.checkPictures(build?.hasOverlays === true, stored)
  }, [jobs, build, isRestingElsewhere, storedKey, dataUpdatedAt, errorUpdatedAt])
  return {
    /** Null where nothing is built, and missing until that is known. */
    build,
    storedBuild,
    isAwaitingPictures,
  }
}
