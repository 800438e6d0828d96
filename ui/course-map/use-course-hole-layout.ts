/*
 * Gives a map the holes and golf shapes of a course, either as the server has them or with a
 * player's draft laid over them. The plain hook reads the layout and falls back on map features
 * for the shapes. The drafted hook builds on it, passing along when the data was read so that
 * submitted changes can be weighed against it, and then applies the resulting changes to the
 * layout.
 */
import { queryOptions, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { applyLayoutChanges } from '../../course/draft/card/hole-edits'
import type { DraftChange } from '../../course/draft/changes/draft-change'
import { type DraftContent, draftedHoleOrder } from '../../course/draft/content/draft-content'
import type { DirectoryHoleLayout, MappedShape } from '../../server/types/directory-course'
import { courseKey } from '../courses/course-queries'
import type { CourseDraft } from '../draft/course-draft'
import { useDraft } from '../draft/use-draft'
import { useWithSubmitted } from '../draft/use-with-submitted'
import { directoryApi } from '../frame/api/server'
import { type MapFeature, mappedGolfShapes } from './mapped-shapes'

/**
 * `back` belongs to the key, so layouts with different values are cached apart. It comes after the
 * course's id, so staling the key of a course reaches all of them.
 */
export const holeLayoutQuery = (directoryId: string, back: string | null) =>
  queryOptions({
    queryKey: courseKey('directory-hole-layout', directoryId, back),
    // Passing the signal on lets the request be cancelled when its answer is no longer wanted.
    queryFn: ({ signal }) => directoryApi.getHoleLayout(directoryId, { back, signal }),
    staleTime: 60_000,
    meta: { quiet: true },
  })

type Edits = { changes: readonly DraftChange[]; order: readonly number[] | null }

const editsOf = ({ slot, mapHoleOrder }: CourseDraft): Edits => ({
  changes: slot('layout'),
  order: mapHoleOrder,
})

const editsIn = (content: DraftContent): Edits => ({
  changes: content.slots.layout,
  order: draftedHoleOrder(content),
})

/**
 * Changes are appended, the earlier ones in front. An order is a whole value and is replaced, not
 * merged: [2, 1] followed by null stays [2, 1].
 */
const joined = (before: Edits, after: Edits): Edits => ({
  changes: [...before.changes, ...after.changes],
  order: after.order ?? before.order,
})

export type CourseHoleLayout = {
  shapes: MappedShape[]
  layout: DirectoryHoleLayout | null
  loading: boolean
}

/** A course's holes and mapped golf. Until the layout arrives, the shapes are those of `features`. */
export function useCourseHoleLayout(
  directoryId: string | null,
  back: string | null,
  features: readonly MapFeature[],
): CourseHoleLayout & { readAt: number } {
  // Hooks can't be called conditionally, so a missing id is filled in for the key and the query is
  // switched off instead.
  const { data, isFetched, dataUpdatedAt } = useQuery({
    ...holeLayoutQuery(directoryId ?? '', back),
    enabled: !!directoryId,
  })
  const layout = (directoryId && data) || null
  const ownShapes = layout?.shapes
  // Once the layout has shapes, even an empty list of them wins over `features`. Holes are taken
  // out here as `mappedGolfShapes` does for features, so both sources give the same sort of list.
  const shapes = useMemo(
    () => ownShapes?.filter(({ golf }) => golf !== 'hole') ?? mappedGolfShapes(features),
    [ownShapes, features],
  )
  // A failed read also counts as fetched, so loading ends with a null layout and the shapes of
  // `features`. `readAt` is 0 until data has arrived.
  return { shapes, layout, loading: !!directoryId && !isFetched, readAt: dataUpdatedAt }
}

/** The same in the course's studio, with the draft's changes. */
export function useDraftedHoleLayout(
  directoryId: string | null,
  features: readonly MapFeature[],
): CourseHoleLayout {
  const read = useCourseHoleLayout(directoryId, null, features)
  const stored = read.layout
  const { changes, order } = useWithSubmitted(useDraft(editsOf), editsIn, read.readAt, joined)
  // Without a stored layout there is nothing to change, and null passes through. The changes go
  // into the layout alone; `shapes` stay as they were read.
  const layout = useMemo(
    () => stored && applyLayoutChanges(stored, changes, order),
    [stored, changes, order],
  )
  return { ...read, layout }
}
