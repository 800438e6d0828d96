import { Suspense, useEffect, useState } from 'react'
import { Link, useLocation } from 'react-router'
import { useAuth } from '../frame/auth-provider'
import { lazyPage } from '../frame/lazy-page'
import type { LaunchProps } from './course/course-detail-modal'
import { type Opened, openPick } from './course/open-place'
import { CourseDirectory } from './directory/course-directory'

const loadDetails = () => import('./course/course-detail-modal')
const CourseDetailModal = lazyPage(async () => ({
  default: (await loadDetails()).CourseDetailModal,
}))

const afterFirstScreenMs = 1000

/** The courses to play: the directory, and whichever of them is open. */
export function CourseSection(launch: LaunchProps) {
  const { isAuthenticated } = useAuth()
  const { pathname, search } = useLocation()
  const [opened, setOpened] = useState<Opened | null>(null)
  const [wasOpened, setWasOpened] = useState(false)
  if (opened && !wasOpened) setWasOpened(true)

  useEffect(() => {
    // Fetched once the first screen stands. What fails here fails again, and says so, when opened.
    const later = setTimeout(() => void loadDetails().catch(() => {}), afterFirstScreenMs)
    return () => clearTimeout(later)
  }, [])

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
      {wasOpened && (
        <Suspense>
          <CourseDetailModal opened={opened} onChange={setOpened} {...launch} />
        </Suspense>
      )}
    </>
  )
}
