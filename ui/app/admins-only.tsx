import type { ReactNode } from 'react'
import { Navigate } from 'react-router'
import { useAuth } from '../frame/auth-provider'

/** Stands before the admin console, so that nobody else even fetches its code. */
export function AdminsOnly({ children }: { children: ReactNode }) {
  const { authState } = useAuth()
  return authState?.user.role === 'admin' ? children : <Navigate to="/app/play" replace />
}
