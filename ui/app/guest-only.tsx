import { Navigate, Outlet } from 'react-router'
import { useAuth } from '../frame/auth-provider'
import { useReturnPlace } from '../sign-in/sign-in-state'

/** Pages for signed-out visitors. A signed-in player goes where they were headed. */
export function GuestOnly() {
  const { isAuthenticated, isReady } = useAuth()
  const returnPlace = useReturnPlace()
  if (!isReady) return null
  return isAuthenticated ? <Navigate to={returnPlace} replace /> : <Outlet />
}
