import { useQuery } from '@tanstack/react-query'
import { directoryApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { lastKnownPosition } from '../../frame/user-position'
import type { ViewerArea } from '../viewer-area'

const radiusM = 6000

/** Where the player probably is; null when nothing tells. */
export function useViewerArea(): ViewerArea | null {
  const { data } = useQuery({
    queryKey: ['map', 'viewer-area'],
    queryFn: findViewerArea,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
    meta: { quiet: true },
  })
  return data ?? null
}

export async function findViewerArea(): Promise<ViewerArea | null> {
  const settings = await getBridge()
    ?.getSettings()
    .catch(() => null)
  const known = settings && lastKnownPosition(settings)
  if (known) return { ...known, radiusM }
  const here = await directoryApi.here().catch(() => null)
  return here?.position ? { ...here.position, radiusM } : null
}
