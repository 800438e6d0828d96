import { Suspense, useEffect } from 'react'
import { Outlet, useLocation } from 'react-router'
import { useAskBeforeBack } from '../../frame/ask-before-back'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { PageErrorBoundary } from '../../frame/errors/page-error-boundary'
import { PageArea } from '../../frame/page-area'
import { locateUser, rememberLastKnownPosition } from '../../frame/user-position'
import { Spinner } from '../../kit/loading'
import { AnnouncementBanner } from '../announcements/announcement-banner'
import styles from './app-shell.module.css'
import { FooterStatusBar } from './footer-status-bar'
import { useGameAccounts } from './game-accounts'
import { TopBar } from './top-bar'
import { useUnheardJobEnds } from './use-unheard-job-ends'

/** The frame around every page. Only the page between its bars scrolls. */
export function AppShell() {
  useGameAccounts()
  useUnheardJobEnds()
  useRememberPosition()
  useAskBeforeBack()
  const { pathname } = useLocation()

  return (
    <div className={styles.shell}>
      <TopBar />
      <ErrorBoundary label="announcements" fallback={() => null}>
        <AnnouncementBanner app="desktop" />
      </ErrorBoundary>
      <PageArea as="main" page={pathname}>
        <PageErrorBoundary>
          <Suspense fallback={<Spinner className={styles.loading} />}>
            <Outlet />
          </Suspense>
        </PageErrorBoundary>
      </PageArea>
      <FooterStatusBar />
    </div>
  )
}

/** The game asks the host for a recent position when it starts. */
function useRememberPosition() {
  useEffect(() => {
    let isShown = true
    void locateUser().then(position => {
      if (position && isShown) void rememberLastKnownPosition(position)
    })
    return () => {
      isShown = false
    }
  }, [])
}
