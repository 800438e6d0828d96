import { type MouseEvent, type ReactNode, Suspense, useState } from 'react'
import { Link, NavLink, useLocation, useNavigate } from 'react-router'
import { useAuth } from '../../frame/auth-provider'
import { getBridge, isWindowsDesktop } from '../../frame/bridge'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { lazyPage } from '../../frame/lazy-page'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { useSignInState } from '../../sign-in/sign-in-state'
import { AccountButton } from './account-button'
import { Logo } from './logo'
import styles from './top-bar.module.css'

// Half of what the frame weighs, and not needed before its first paint.
const AccountMenu = lazyPage(() => import('./account-menu'))

export function TopBar() {
  const { isAuthenticated } = useAuth()
  return (
    <header className={styles.bar}>
      <GuardedLink to="/app/play" className={styles.home}>
        <Logo />
      </GuardedLink>
      {isAuthenticated ? (
        <>
          <nav aria-label="Main" className={styles.links}>
            <GuardedLink to="/app/play">Play</GuardedLink>
            <GuardedLink to="/app/tournaments">Tournaments</GuardedLink>
            <GuardedLink to="/app/challenges">Challenges</GuardedLink>
            <GuardedLink
              to="/app/assets"
              title="Your own models, to place on courses in the game's course editor"
            >
              My Assets
            </GuardedLink>
            {isWindowsDesktop() && <GuardedLink to="/app/courses">Plotwright</GuardedLink>}
          </nav>
          <Account />
        </>
      ) : (
        <GuestLinks />
      )}
    </header>
  )
}

/** The player's button; pressed or focused before its menu is there, it stays so once it is. */
function Account() {
  const { authState } = useAuth()
  const [isAwaited, setAwaited] = useState(false)
  const [isFocused, setFocused] = useState(false)
  const awaitMenu = () => setAwaited(true)
  return (
    <ErrorBoundary
      label="account menu"
      fallback={(_, retry) => (
        <AccountButton
          user={authState?.user}
          onClick={() => {
            awaitMenu()
            retry()
          }}
        />
      )}
    >
      <Suspense
        fallback={
          <AccountButton
            user={authState?.user}
            onPointerDown={awaitMenu}
            onClick={awaitMenu}
            onFocus={() => setFocused(true)}
            onBlur={() => setFocused(false)}
          />
        }
      >
        <AccountMenu defaultOpen={isAwaited} autoFocus={isFocused} />
      </Suspense>
    </ErrorBoundary>
  )
}

type GuardedLinkProps = { to: string; title?: string; className?: string; children: ReactNode }

/** A link that first asks the open page whether it may be left. */
function GuardedLink({ to, title, className = styles.link, children }: GuardedLinkProps) {
  const { confirmLeave } = useUnsavedGuard()
  const navigate = useNavigate()
  const hasTabs = !getBridge()
  const follow = async (event: MouseEvent) => {
    event.preventDefault()
    if (await confirmLeave()) navigate(to)
  }
  return (
    <NavLink
      to={to}
      title={title}
      className={className}
      onClick={event => {
        // In a browser these open another tab and leave this page as it is.
        if (hasTabs && (event.ctrlKey || event.metaKey || event.shiftKey)) return
        void follow(event)
      }}
      onAuxClick={event => {
        if (!hasTabs && event.button === 1) void follow(event)
      }}
    >
      {children}
    </NavLink>
  )
}

const signInPaths = ['/login', '/register', '/forgot-password']

function GuestLinks() {
  const { pathname, search } = useLocation()
  const signInState = useSignInState()
  // Between the sign-in pages the place to return to stays the same.
  const from = signInPaths.includes(pathname) ? signInState.from : pathname + search
  return (
    <nav aria-label="Account" className={styles.guest}>
      <Link to="/login" state={{ from }} className={styles.link}>
        Sign in
      </Link>
      <Link to="/register" state={{ from }} className={styles.link}>
        Register
      </Link>
    </nav>
  )
}
