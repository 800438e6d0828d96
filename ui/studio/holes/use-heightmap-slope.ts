import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect } from 'react'
import { applyCanvasFit } from '../../../course/geometry/canvas-fit'
import { pinSlopeStepM } from '../../../course/layout/holes/pins'
import { readRawHeightmap } from '../../../course/sources/terrain/heightmap16'
import type { LatLon } from '../../../server/types/place'
import type { TerrainCanvas } from '../../../server/types/terrain-canvas'
import { useSameRecord } from '../../frame/use-same-record'
import { loadCanvasHeightmap } from '../../map/load-heightmap'
import { isTooWideForHeights } from '../../map/load-terrain-tiles'

export type HeightmapSlope = {
  /** In degrees; null where no ground is known. */
  slopeAt(at: LatLon): number | null
  loading: boolean
  failed: boolean
  isTooWide: boolean
}

/** The slope of the ground that a course's canvas was built on. */
export function useHeightmapSlope(canvas: TerrainCanvas | null): HeightmapSlope {
  const isTooWide = canvas !== null && isTooWideForHeights(canvas)
  const { data, isFetching, isError, refetch } = useQuery({
    queryKey: ['heightmap-slope', canvas?.buildId ?? null],
    queryFn: async () => {
      const { buffer, ...frame } = await loadCanvasHeightmap(canvas!)
      return readRawHeightmap(buffer, frame)
    },
    enabled: canvas !== null && !isTooWide,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 60_000,
    retry: false,
    meta: { quiet: true },
  })
  // The addresses in a new record may work where the old ones did not.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new record is a reason
  useEffect(() => {
    if (isError) void refetch()
  }, [canvas])
  const slopeAt = useCallback(
    ({ lon, lat }: LatLon) => {
      if (!canvas || !data) return null
      const [x, y] = applyCanvasFit(canvas.fit, lon, lat)
      const size = canvas.canvasSizeMeters
      if (!(x >= 0 && y >= 0 && x <= size && y <= size)) return null
      const degrees = data.slopeDegrees(x, y, pinSlopeStepM)
      return Number.isFinite(degrees) ? degrees : null
    },
    [canvas, data],
  )
  const failed = isError && !isFetching
  return useSameRecord({ slopeAt, loading: isFetching, failed, isTooWide })
}
