import { Navigate, Outlet, useLocation, useParams } from 'react-router'

/** A course that is being added has only its guide, which begins with finding it. */
export default function CourseDraftProvider() {
  const { directoryId } = useParams()
  const { pathname } = useLocation()
  if (directoryId === 'new' && !/^\/app\/play\/courses\/new\/guide\/[^/]+\/?$/.test(pathname)) {
    return <Navigate to="/app/play/courses/new/guide/find" replace />
  }
  return <Outlet />
}
