import { useCallback, useMemo, useState } from 'react'
import type { DraftContent } from '../../../course/draft/content/draft-content'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import type { ImageryKey, MetreOffset } from '../../../server/types/terrain-canvas'
import { useDraft } from '../../draft/use-draft'
import { useWithSubmitted } from '../../draft/use-with-submitted'
import { useSameRecord } from '../../frame/use-same-record'
import { useCourseImagery } from '../../map/course-imagery'
import { useCanvasHillshade } from '../../map/hillshade'
import { overlayOffsetFor, overlayOffsetsOf } from '../../map/imagery-overlays'
import type { StoredTileLayer } from '../../map/map-canvas'
import { storedTileLookup } from '../../map/map-tiles'
import { type OverlayLayerState, overlayLayersFor } from '../../map/overlay-layers'

export type CoursePictures = ReturnType<typeof useCoursePictures>

const alignOf = ({ align }: DraftContent) => align

const pictureKeys = ['googleInner', 'googleOuter', 'bingInner', 'bingOuter'] as const

/** The pictures under the hole layout: which are shown, and where the draft has them. */
export function useCoursePictures(
  directoryId: string,
  { canvas, surveyOffset }: DirectoryHoleLayout,
  readAt: number,
) {
  const buildId = canvas?.buildId
  const { data: imagery } = useCourseImagery(directoryId)
  const lookups = useMemo(
    () => ({
      googleInner: storedTileLookup(imagery, 'google'),
      bingInner: storedTileLookup(imagery, 'bing'),
    }),
    [imagery],
  )
  const tiled = useMemo(
    () => ({ google: lookups.googleInner !== null, bing: lookups.bingInner !== null }),
    [lookups],
  )

  const [chosen, setChosen] = useState<{ buildId?: string; layers: OverlayLayerState[] }>()
  const newLayers = useMemo(() => overlayLayersFor(canvas, tiled), [canvas, tiled])
  // Another canvas has other pictures.
  const isCurrent = chosen && (!buildId || chosen.buildId === buildId)
  const layers: readonly OverlayLayerState[] = isCurrent ? chosen.layers : newLayers
  const setLayers = useCallback(
    (layers: OverlayLayerState[]) => setChosen({ buildId, layers }),
    [buildId],
  )

  const align = useWithSubmitted(
    useDraft(draft => draft.align),
    alignOf,
    readAt,
  )
  const offsets = useMemo((): Partial<Record<ImageryKey, MetreOffset>> => {
    if (!canvas) return {}
    const drafted = overlayOffsetsOf(Object.fromEntries(align.overlays))
    const placed = { ...canvas, overlayOffsets: { ...canvas.overlayOffsets, ...drafted } }
    return Object.fromEntries(pictureKeys.map(key => [key, overlayOffsetFor(placed, key)]))
  }, [canvas, align])

  const tileLayers = useMemo(
    () =>
      layers.flatMap(({ id, visible, opacity }): StoredTileLayer[] => {
        const urlOf = id === 'googleInner' || id === 'bingInner' ? lookups[id] : null
        if (!visible || !urlOf) return []
        return [{ key: id, opacity, urlOf, shiftM: offsets[id as ImageryKey] }]
      }),
    [layers, lookups, offsets],
  )
  const survey = align.survey?.offset ?? surveyOffset ?? null
  const isHillshadeShown = layers.some(({ id, visible }) => id === 'hillshade' && visible)
  const hillshadeUrl = useCanvasHillshade(canvas, isHillshadeShown)
  return useSameRecord({ layers, setLayers, offsets, tileLayers, tiled, survey, hillshadeUrl })
}
