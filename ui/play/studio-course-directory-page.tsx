import { Link } from 'react-router'
import { Page } from '../frame/page'
import { Button } from '../kit/button'
import { CourseDirectory } from './directory/course-directory'
import type { StudioRowActions } from './directory/listing-rows'

const studioLink = (address: string, title: string) => (
  <Button size="sm" asChild title={title}>
    <Link to={address}>Open in Greenloft</Link>
  </Button>
)

const studioRowActions: StudioRowActions = {
  courseAction: ({ id }) =>
    studioLink(`/app/play/courses/${id}/guide`, 'Edit this course in Greenloft'),
  buildAction: ({ id, isMine }) =>
    isMine && studioLink(`/app/courses/${id}/studio`, 'Edit your UE5 build in Greenloft'),
}

/** The directory with ways into the studio, the player's own builds included. */
export default function StudioCourseDirectoryPage() {
  return (
    <Page>
      <CourseDirectory studio={studioRowActions} />
    </Page>
  )
}
