/** What the map editor is told of a course's canvas: its ground and the pictures under its shapes. */
import { useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { ImagerySource } from '../../server/types/course-imagery'
import type { TerrainCanvas } from '../../server/types/terrain-canvas'
import type { CourseCanvasAssets, ImageryTile } from './canvas-assets'
import { type CourseImagery, useCourseImagery } from './course-imagery'
import { type CourseFrame, canvasForFrame, frameProjectors, type ServedCanvas } from './frame-fit'
import { hillshadeAddress } from './hillshade'
import { tileAffine } from './imagery-tiles'
import { isTooWideForHeights } from './load-terrain-tiles'

/** How far around the canvas tiles are kept where there is no larger square. */
const tileMarginM = 1000

type Canvas = TerrainCanvas | null | undefined

export function canvasAssetsOf(frame: CourseFrame, record: Canvas): CourseCanvasAssets {
  const isOwn = canvasForFrame(frame, record) === (record ?? null)
  const { satellite, outerSizeMeters } = record ?? {}
  return {
    canvasSizeMeters: frame.canvasSize,
    outerSizeMeters,
    files: {
      hillshade: (isOwn && record?.hillshade) || null,
      googleOverlay: satellite?.googleInner ?? null,
      googleOverlayOuter: satellite?.googleOuter ?? null,
      bingOverlay: satellite?.bingInner ?? null,
      bingOverlayOuter: satellite?.bingOuter ?? null,
    },
  }
}

/** The stored tiles on the canvas and around it. */
export function storedImageryTiles(
  frame: CourseFrame,
  record: Canvas,
  imagery: CourseImagery,
  provider: ImagerySource,
): ImageryTile[] {
  const { toCanvas } = frameProjectors(frame)
  const size = frame.canvasSize
  const outer = record?.outerSizeMeters ?? 0
  const margin = outer > size ? (outer - size) / 2 : tileMarginM
  const isNear = (places: number[]) =>
    Math.max(...places) >= -margin && Math.min(...places) <= size + margin
  return (imagery.sources[provider] ?? []).flatMap(row => {
    const [zoom, x, y] = row
    const affine = tileAffine({ z: zoom, x, y }, toCanvas)
    const [x0, y0, ax, ay, bx, by] = affine
    const isKept =
      isNear([x0, x0 + ax, x0 + bx, x0 + ax + bx]) && isNear([y0, y0 + ay, y0 + by, y0 + ay + by])
    return isKept ? { url: imagery.urlOf(row), zoom, affine } : []
  })
}

export function canvasAssetsWithImagery(
  frame: CourseFrame,
  record: Canvas,
  imagery: CourseImagery | null | undefined,
): CourseCanvasAssets {
  const assets = canvasAssetsOf(frame, record)
  if (!imagery) return assets
  const google = storedImageryTiles(frame, record, imagery, 'google')
  const bing = storedImageryTiles(frame, record, imagery, 'bing')
  if (google.length + bing.length === 0) return assets
  return {
    ...assets,
    files: {
      ...assets.files,
      ...(google.length > 0 && { googleOverlay: null, googleOverlayOuter: null }),
      ...(bing.length > 0 && { bingOverlay: null, bingOverlayOuter: null }),
    },
    imagery: {
      ...(google.length > 0 && { googleOverlay: google }),
      ...(bing.length > 0 && { bingOverlay: bing }),
    },
  }
}

/** The ground to shade in the page; null where the build brought a hillshade, or no ground. */
export function hillshadeSourceOf(frame: CourseFrame, record: Canvas): ServedCanvas | null {
  const served = canvasForFrame(frame, record)
  return served === record && record?.hillshade ? null : served
}

/** Null until the course's pictures are known. Its hillshade is made once a map shows it. */
export function useCourseCanvasAssets(doc: {
  courseId: string
  frame: CourseFrame
  canvas?: Canvas
}): CourseCanvasAssets | null {
  const { courseId, frame, canvas } = doc
  const { data: imagery, isFetched } = useCourseImagery(courseId)
  const client = useQueryClient()
  return useMemo(() => {
    if (!isFetched) return null
    const assets = canvasAssetsWithImagery(frame, canvas, imagery)
    const source = hillshadeSourceOf(frame, canvas)
    if (!source) return assets
    const hasHeights = source.heightmapOn || !isTooWideForHeights(source)
    const hillshade = hasHeights ? hillshadeAddress(source, client) : null
    return { ...assets, files: { ...assets.files, hillshade } }
  }, [isFetched, frame, canvas, imagery, client])
}
