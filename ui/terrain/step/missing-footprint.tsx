import type { UseQueryResult } from '@tanstack/react-query'
import { failureText } from '../../frame/failure-text'
import { ReadState } from '../../frame/read-state'
import { isWorthRetrying } from '../../frame/refetch-intervals'
import { Button } from '../../kit/button'
import sidebar from './terrain-sidebar.module.css'

/** Stands in the sidebar until the course's footprint is read, or says why it has none. */
export function MissingFootprint({ read }: { read: UseQueryResult }) {
  const { error } = read
  if (!error || isWorthRetrying(error)) {
    return (
      <div className={sidebar.empty}>
        <ReadState
          read={read}
          loading="Reading this course's canvas and the surveys that cover it…"
          failed="The surveys that cover this course couldn't be read."
        />
      </div>
    )
  }
  return (
    <section className={sidebar.empty}>
      <h2>No footprint yet</h2>
      <p role="alert" className={sidebar.failure}>
        {failureText(error, "Could not work out where this course's footprint is")}
      </p>
      <p className={sidebar.note}>
        A course's footprint is fitted to its routed holes, else its outline — so a course with
        neither has its footprint placed by hand above, and its terrain is built here.
      </p>
      <Button size="sm" onClick={() => void read.refetch()}>
        Try again
      </Button>
    </section>
  )
}
