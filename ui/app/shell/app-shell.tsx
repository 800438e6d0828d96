import { type RefObject, Suspense, useEffect, useLayoutEffect, useRef } from 'react'
import { Outlet, useLocation, useNavigationType } from 'react-router'
import { useAskBeforeBack } from '../../frame/ask-before-back'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { PageErrorBoundary } from '../../frame/errors/page-error-boundary'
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
  const { pathname, key } = useLocation()
  const pageArea = useRef<HTMLElement>(null)
  // Each page begins at its top. Done on leaving the last one: the next may scroll to where it was left.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page is the reason to scroll
  useLayoutEffect(() => () => pageArea.current?.scrollTo(0, 0), [pathname])
  useScrollOnReturn(pageArea, key)

  return (
    <div className={styles.shell}>
      <TopBar />
      <ErrorBoundary label="announcements" fallback={() => null}>
        <AnnouncementBanner app="desktop" />
      </ErrorBoundary>
      <main ref={pageArea} className={styles.page}>
        <PageErrorBoundary>
          <Suspense fallback={<Spinner className={styles.loading} />}>
            <Outlet />
          </Suspense>
        </PageErrorBoundary>
      </main>
      <FooterStatusBar />
    </div>
  )
}

const leftAt = new Map<string, number>()

/** Who goes back finds the page where they left it, once it is long enough again. */
function useScrollOnReturn(pageArea: RefObject<HTMLElement | null>, key: string) {
  const isReturn = useNavigationType() === 'POP'
  useLayoutEffect(() => {
    const area = pageArea.current!
    const keep = () => leftAt.set(key, area.scrollTop)
    const place = isReturn ? (leftAt.get(key) ?? 0) : 0
    const until = Date.now() + 2000
    const timer = setInterval(() => {
      const isThere = area.scrollHeight - area.clientHeight >= place
      if (isThere && place > 0) area.scrollTop = place
      if (!isThere && Date.now() < until) return
      clearInterval(timer)
      area.addEventListener('scroll', keep)
    }, 30)
    return () => {
      clearInterval(timer)
      area.removeEventListener('scroll', keep)
    }
  }, [pageArea, key, isReturn])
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
