import { useQuery } from '@tanstack/react-query'
import { directoryQueryKeys } from '../../courses/course-queries'
import { directoryStaleMs } from '../../courses/listing-texts'
import { directoryApi } from '../../frame/api/server'

const headListSize = 50

/** What stands above the results: a player's favourites, or in the studio their own courses. */
export const useHeadList = (isStudio: boolean) =>
  useQuery({
    queryKey: isStudio ? directoryQueryKeys.mine : directoryQueryKeys.favourites,
    queryFn: ({ signal }) =>
      directoryApi.search(
        '',
        headListSize,
        isStudio
          ? { mine: true, withMyBuilds: true, groupNines: true }
          : { favouritesOnly: true, groupNines: true },
        { signal },
      ),
    staleTime: directoryStaleMs,
    meta: { quiet: true },
  })
