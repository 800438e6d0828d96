import { useQueries } from '@tanstack/react-query'
import { type RefObject, useEffect, useMemo } from 'react'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import { directoryApi } from '../../frame/api/server'
import type { ImageryOverlay } from '../../map/canvas-assets'
import { canvasImageryOverlays, overlayOffsetsOf } from '../../map/imagery-overlays'
import { referenceImageOverlays, referenceImagesFromDraft } from '../../map/reference-images'
import type { CourseMapEditor } from './course-map-editor'

export function useReferenceImageUrls(
  courseId: string,
  keys: readonly string[],
): ReadonlyMap<string, string> {
  return useQueries({
    queries: keys.map(key => ({
      // It stays the same in every version of the course.
      queryKey: ['reference-image', courseId, key],
      queryFn: async () => ({ key, ...(await directoryApi.referenceImageUrl(courseId, key)) }),
      staleTime: 'static' as const,
    })),
    combine: urlsByKey,
  })
}

const urlsByKey = (results: readonly { data?: { key: string; url: string } }[]) =>
  new Map(results.flatMap(({ data }) => (data ? [[data.key, data.url] as const] : [])))

export function useReferenceImages({ doc, sources }: CourseMapEditor) {
  const courseId = doc?.courseId ?? ''
  const units = sources?.units
  const images = useMemo(
    () => referenceImagesFromDraft(units && { units }, courseId),
    [units, courseId],
  )
  const urls = useReferenceImageUrls(courseId, [...new Set(images.map(({ image }) => image.key))])
  return { images, urls }
}

const shownPictures = new Set(['googleOverlay', 'googleOverlayOuter'])

/** The course's own pictures, where the draft has aligned them. */
export function useAlignedPictures({ doc, align }: CourseMapEditor): readonly ImageryOverlay[] {
  const { frame, canvas } = doc!
  const { overlays } = align
  return useMemo(() => {
    const drafted = overlayOffsetsOf(Object.fromEntries(overlays))
    return canvas ? canvasImageryOverlays(frame, canvas, shownPictures, { drafted }) : []
  }, [overlays, frame, canvas])
}

/** The pictures under a step's map. The editor keeps those it opens with, and is told of changes. */
export function useMapPictures(
  course: CourseMapEditor,
  editor: RefObject<SplineEditorHandle | null>,
): readonly ImageryOverlay[] {
  const { frame } = course.doc!
  const { images, urls } = useReferenceImages(course)
  const added = useMemo(() => referenceImageOverlays(frame, images, urls), [frame, images, urls])
  useEffect(() => editor.current?.setCustomOverlays(added), [editor, added])
  const aligned = useAlignedPictures(course)
  // An alignment can be taken out of the draft's list on any step.
  useEffect(() => editor.current?.restoreOverlays(aligned), [editor, aligned])
  return useMemo(() => [...aligned, ...added], [aligned, added])
}
