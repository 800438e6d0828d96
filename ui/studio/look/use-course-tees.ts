import { useMemo } from 'react'
import { colorToHex, teeColorOf } from '../../../course/layout/holes/tee-colors'
import { useEditableCard } from '../../courses/course-queries'

export type CourseTee = { id: string; name: string; colour: string }

/** The card's tees, each in its colour. */
export function useCourseTees(directoryId: string): readonly CourseTee[] {
  const { data } = useEditableCard(directoryId)
  const tees = data?.tees
  return useMemo(
    () =>
      (tees ?? []).map(({ id, name, colorHex, sourceName }) => ({
        id,
        name: name || 'Tee',
        colour: colorHex || colorToHex(teeColorOf(name, sourceName)),
      })),
    [tees],
  )
}
