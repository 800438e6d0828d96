/*
 * Shows one of three views: the panel of a finished conversion, the state of the read that asks
 * for one, or the two sections for checking the design and picking a way. A conversion made here
 * is held in local state and wins over the query's answer, so the view changes without waiting for
 * a new read. Both sections report back to this component, which then marks cached queries as
 * stale.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { directoryApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { joinQueryKeys } from './conversion-queries'
import styles from './convert-to-runtime-course.module.css'
import { ConvertedPanel } from './converted-panel'
import { DesignSection } from './design-section'
import { type Converted, JoinWaysSection } from './join-ways-section'

type ConvertToRuntimeCourseProps = {
  courseId: string
  /** The course as it is now, drawn by the studio. */
  courseMap: ReactNode
  /** The course as a build that its player published. */
  projectId?: string
  /** Goes to a course. */
  onDone: (courseId: string) => void
}

/** Makes a course of the editor project one that is drawn from shapes, as every other is. */
export default function ConvertToRuntimeCourse(props: ConvertToRuntimeCourseProps) {
  const { courseId, courseMap, projectId, onDone } = props
  const cache = useQueryClient()
  const read = useQuery({
    queryKey: joinQueryKeys.converted(courseId),
    queryFn: () => directoryApi.ue5Converted(courseId),
    staleTime: 60_000,
    meta: { quiet: true },
  })
  const [justConverted, setJustConverted] = useState<Converted | null>(null)
  // The server's null means not converted, and undefined means not known yet. Both are falsy, so
  // the view below also looks at read.data before it offers the ways.
  const converted = justConverted ?? read.data?.converted

  // Invalidates in two passes, neither awaited: first what is known of conversions, by the start
  // of the key, then the other queries that mention this course or the other one.
  function refresh(otherId?: string) {
    void cache.invalidateQueries({ queryKey: ['ue5-convert'] })
    const ids = [courseId, otherId].filter(id => id !== undefined)
    void cache.invalidateQueries({
      predicate: ({ queryKey }) => {
        // Searching the key as text finds an id at any depth, also within objects. An id that is
        // part of a longer text matches too, which at most makes more queries stale.
        const key = JSON.stringify(queryKey)
        // Keys that start with 'ue5-convert' were covered by the first pass and are skipped here.
        return queryKey[0] !== 'ue5-convert' && ids.some(id => key.includes(id))
      },
    })
  }

  return (
    <div className={styles.page}>
      <header className={styles.header}>
        <h2>Convert to runtime course</h2>
        <p>
          Make your UE5 course a runtime course: check your design, see where it sits in the real
          world, then pick one of three ways.
        </p>
      </header>
      {converted ? (
        <ConvertedPanel {...{ courseId, projectId, converted, refresh, onDone }} />
      ) : !read.data ? (
        <ReadState
          isWhole
          read={read}
          loading="Reading your course…"
          failed="Whether the course was converted couldn't be read"
        />
      ) : (
        <>
          <DesignSection courseId={courseId} courseMap={courseMap} onReplaced={() => refresh()} />
          <JoinWaysSection
            courseId={courseId}
            onConverted={result => {
              // Held locally at once, so the panel is shown even if the new read is slow or fails.
              setJustConverted(result)
              // A kept course leaves just this course's queries to refresh. Otherwise the result
              // names the course that was joined, whose cached data is out of date as well.
              refresh(result.kept ? undefined : result.id)
            }}
          />
        </>
      )}
    </div>
  )
}
