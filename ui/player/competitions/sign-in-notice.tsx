import { Link, useLocation } from 'react-router'
import { useAuth } from '../../frame/auth-provider'
import { Notice } from '../../kit/notice'

/** Tells a visitor what needs an account. `to` says what for, such as "play". */
export function SignInNotice({ to }: { to: string }) {
  const { isAuthenticated } = useAuth()
  const { pathname } = useLocation()
  if (isAuthenticated) return null
  return (
    <Notice>
      <p>
        <Link to="/login" state={{ from: pathname }}>
          Sign in
        </Link>{' '}
        to {to}. Leaderboards are open to everyone.
      </p>
    </Notice>
  )
}
