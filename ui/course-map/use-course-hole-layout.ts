import { queryOptions, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { applyLayoutChanges } from '../../course/draft/hole-edits'
import type { DirectoryHoleLayout, MappedShape } from '../../server/types/directory-course'
import type { CourseDraft } from '../draft/course-draft'
import { useDraft } from '../draft/use-draft'
import { directoryApi } from '../frame/api/server'
import { type MapFeature, mappedGolfShapes } from './mapped-shapes'

export const holeLayoutQuery = (directoryId: string, back: string | null) =>
  queryOptions({
    queryKey: ['directory-hole-layout', directoryId, back],
    queryFn: ({ signal }) => directoryApi.getHoleLayout(directoryId, { back, signal }),
    staleTime: 60_000,
    meta: { quiet: true },
  })

const layoutDraft = ({ courseId, slot, mapHoleOrder }: CourseDraft) => ({
  courseId,
  changes: slot('layout'),
  order: mapHoleOrder,
})

export type CourseHoleLayout = {
  shapes: MappedShape[]
  layout: DirectoryHoleLayout | null
  loading: boolean
}

const noFeatures: readonly MapFeature[] = []

/**
 * A course's holes and mapped golf. In the studio of the same course they show the draft's changes;
 * until the layout arrives, the shapes are those of `features`.
 */
export function useCourseHoleLayout(
  directoryId: string | null,
  back: string | null,
  features: readonly MapFeature[] = noFeatures,
): CourseHoleLayout {
  const { data, isFetched } = useQuery({
    ...holeLayoutQuery(directoryId ?? '', back),
    enabled: !!directoryId,
  })
  const stored = (directoryId && data) || null
  const { courseId, changes, order } = useDraft(layoutDraft)
  const isDrafted = !!directoryId && back === null && courseId === directoryId
  const layout = useMemo(
    () => (stored && isDrafted ? applyLayoutChanges(stored, changes, order) : stored),
    [stored, isDrafted, changes, order],
  )
  const ownShapes = stored?.shapes
  const shapes = useMemo(
    () => ownShapes?.filter(({ golf }) => golf !== 'hole') ?? mappedGolfShapes(features),
    [ownShapes, features],
  )
  return { shapes, layout, loading: !!directoryId && !isFetched }
}
