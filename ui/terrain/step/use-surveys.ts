import { type UseQueryResult, useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import type { CrsRecord } from '../../../bridge/types/terrain'
import type { DirectoryElevation, TerrainBuildRecord } from '../../../server/types/directory'
import { failureText } from '../../frame/failure-text'
import { elevationQuery } from '../terrain-queries'
import { isOffSurveys, surveyOutlines } from './survey-coverage'
import type { FootprintPlace } from './use-footprint-place'

export type Surveys = ReturnType<typeof useSurveys>

/** The surveys that cover the footprint where it rests, and what the player chose to build from. */
export function useSurveys(
  directoryId: string,
  /** Those of the course's own footprint. */
  own: UseQueryResult<DirectoryElevation>,
  { plan, resting, isRestingElsewhere }: FootprintPlace,
  build: TerrainBuildRecord | null | undefined,
) {
  const elsewhere = useQuery({
    ...elevationQuery(directoryId, resting),
    enabled: isRestingElsewhere,
  })
  const { data, error, isLoading } = isRestingElsewhere ? elsewhere : own
  const groups = data?.groups
  const [picked, setPicked] = useState<string | null>(null)
  const [crs, setCrs] = useState<CrsRecord | null>(null)
  const selected =
    groups?.find(group => group.datasetKey === picked) ??
    // Whoever builds again for another reason keeps the ground that is there.
    (build && groups?.find(group => group.datasetKey === build.datasetKey)) ??
    groups?.find(group => group.cached) ??
    groups?.find(group => group.recommended) ??
    groups?.[0]
  const outlines = useMemo(() => surveyOutlines(selected), [selected])
  return {
    groups,
    isLoading,
    failure: error && !data ? failureText(error, "The surveys can't be read") : null,
    selected,
    isOwn: selected?.source === 'import',
    select: setPicked,
    /** Of the selected one. */
    outlines,
    isOff: isOffSurveys(plan, outlines),
    /** For files that do not say theirs. */
    crs,
    setCrs,
  }
}
