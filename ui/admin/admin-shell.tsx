import { Navigate, Outlet } from 'react-router'
import { useAuth } from '../frame/auth-provider'

export default function AdminShell(_props: { isWindowsDesktop: boolean }) {
  const { authState } = useAuth()
  if (authState?.user.role !== 'admin') return <Navigate to="/app/play" replace />
  return <Outlet />
}
