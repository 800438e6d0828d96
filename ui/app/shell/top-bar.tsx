import { type ComponentProps, Suspense, useState } from 'react'
import { Link, useLocation } from 'react-router'
import { useAuth } from '../../frame/auth-provider'
import { isWindowsDesktop } from '../../frame/bridge'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { GuardedLink } from '../../frame/guarded-link'
import { lazyPage } from '../../frame/lazy-page'
import { SignInAgain } from '../../sign-in/sign-in-again'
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
            <BarLink to="/app/play">Play</BarLink>
            <BarLink to="/app/tournaments">Tournaments</BarLink>
            <BarLink to="/app/challenges">Challenges</BarLink>
            <BarLink
              to="/app/assets"
              title="Your own models, to place on courses in the game's course editor"
            >
              My Assets
            </BarLink>
            {isWindowsDesktop() && <BarLink to="/app/courses">Plotwright</BarLink>}
          </nav>
          <SignInAgain className={styles.again} />
          <Account />
        </>
      ) : (
        <GuestLinks />
      )}
    </header>
  )
}

const BarLink = (props: ComponentProps<typeof GuardedLink>) => (
  <GuardedLink className={styles.link} {...props} />
)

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
            onPointerDown={event => {
              // The press itself would take the focus from a menu that is there at once.
              event.preventDefault()
              awaitMenu()
            }}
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
