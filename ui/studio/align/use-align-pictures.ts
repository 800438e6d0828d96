import { type RefObject, useEffect, useMemo } from 'react'
import type { SourceEdit } from '../../../course/sources/document/prepared-sources'
import type { SplineEditorHandle } from '../../editor/editor-inputs'
import { type ReferenceImage, referenceImageOverlays } from '../../map/reference-images'
import type { ReadyCourse } from '../map/course-map-editor'
import { useAlignedPictures, useReferenceImages } from '../map/use-map-pictures'
import type { LayerLooks } from './use-layer-looks'

export type AlignPictures = ReturnType<typeof useAlignPictures>

/** The course's own pictures, and those that players added. */
export function useAlignPictures(
  course: ReadyCourse,
  editor: RefObject<SplineEditorHandle | null>,
  { lookOf, unlocked }: LayerLooks,
) {
  const { frame } = course.doc
  const { images, urls } = useReferenceImages(course)
  const added = useMemo(
    () =>
      referenceImageOverlays(frame, images, urls, { movable: true }).map(overlay => ({
        ...overlay,
        ...lookOf(overlay.id),
        locked: overlay.id !== unlocked,
      })),
    [frame, images, urls, lookOf, unlocked],
  )
  useEffect(() => editor.current?.setCustomOverlays(added), [editor, added])
  const imagery = useAlignedPictures(course)
  // The list can be used before the map is there, which then opens as the list says.
  const opening = imagery.map(overlay => {
    const id = overlay.id.replace(/Outer$/, '')
    const { visible, opacity } = lookOf(id)
    const isShown = visible && id === overlay.id
    return { ...overlay, visible: isShown, opacity, locked: id !== unlocked }
  })
  /** By unit. What else was just changed of a picture, and isn't shown yet, stays. */
  const changeImages = (changes: ReadonlyMap<string, Partial<ReferenceImage>>) => {
    const units = course.latest().sources?.units ?? []
    course.apply(
      units.flatMap(({ id: unitId, value }): SourceEdit[] => {
        const change = changes.get(unitId)
        return change ? [{ op: 'unit', unitId, value: { ...(value as object), ...change } }] : []
      }),
    )
  }
  return { images, imagery, shown: [...opening, ...added], changeImages }
}
