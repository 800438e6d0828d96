import { useState } from 'react'
import { Link, useLocation } from 'react-router'
import { useAuth } from '../frame/auth-provider'
import { CourseDetailModal, type LaunchProps } from './course/course-detail-modal'
import { type Opened, openPick } from './course/open-place'
import { CourseDirectory } from './directory/course-directory'

/** The courses to play: the directory, and whichever of them is open. */
export function CourseSection(launch: LaunchProps) {
  const { isAuthenticated } = useAuth()
  const { pathname, search } = useLocation()
  const [opened, setOpened] = useState<Opened | null>(null)
  if (!isAuthenticated) {
    return (
      <section>
        <h2>Course directory</h2>
        <p>
          <Link to="/login" state={{ from: pathname + search }}>
            Sign in
          </Link>{' '}
          to browse the directory and generate courses.
        </p>
      </section>
    )
  }
  return (
    <>
      <CourseDirectory
        selectedId={opened?.club?.directoryId ?? opened?.place?.directoryId}
        onPick={pick => setOpened(openPick(pick))}
      />
      <CourseDetailModal opened={opened} onChange={setOpened} {...launch} />
    </>
  )
}
