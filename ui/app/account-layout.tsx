import { Fragment } from 'react'
import { Navigate, Outlet, useLocation } from 'react-router'
import { useAuth } from '../frame/auth-provider'

/** The pages of a signed-in player; others sign in first and then come back. */
export function AccountLayout() {
  const { authState, isReady } = useAuth()
  const { pathname, search } = useLocation()
  if (!isReady) return null
  if (!authState) return <Navigate to="/login" replace state={{ from: pathname + search }} />
  return <PagesOf userId={authState.user.id} />
}

/** Pages that everyone may see; a signed-in player finds more on them. */
export function OpenLayout() {
  const { authState, isReady } = useAuth()
  return isReady ? <PagesOf userId={authState?.user.id} /> : null
}

/** Another player starts with fresh pages: what is on screen is the former one's. */
const PagesOf = ({ userId = 'visitor' }: { userId?: string }) => (
  <Fragment key={userId}>
    <Outlet />
  </Fragment>
)
