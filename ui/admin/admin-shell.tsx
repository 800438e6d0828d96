import { Suspense } from 'react'
import { Outlet, useLocation } from 'react-router'
import { PageErrorBoundary } from '../frame/errors/page-error-boundary'
import { GuardedLink } from '../frame/guarded-link'
import { PageArea } from '../frame/page-area'
import { Spinner } from '../kit/loading'
import styles from './admin-shell.module.css'
import { adminTabs } from './admin-tabs'
import { HalfFilledGuard } from './shared/half-filled'
import { useSupportSummary } from './support/support-queries'

export default function AdminShell({ isWindowsDesktop }: { isWindowsDesktop: boolean }) {
  const needReply = useSupportSummary().data?.open ?? 0
  const { pathname } = useLocation()

  return (
    <div className={styles.shell}>
      <nav className={styles.tabs} aria-label="Admin pages">
        {adminTabs
          .filter(tab => isWindowsDesktop || !tab.windowsOnly)
          .map(tab => (
            <GuardedLink
              key={tab.route}
              to={tab.route}
              className={styles.tab}
              // A page that can't be fetched says so when it is opened.
              onPointerEnter={() => tab.load?.().catch(() => {})}
            >
              {tab.label}
              {tab.counts && (
                <span
                  className={styles.count}
                  data-none={needReply === 0}
                  role="img"
                  aria-label={`${needReply} need a reply`}
                >
                  {needReply}
                </span>
              )}
            </GuardedLink>
          ))}
      </nav>
      <PageArea page={pathname}>
        <HalfFilledGuard />
        <PageErrorBoundary>
          <Suspense fallback={<Spinner className={styles.loading} />}>
            <Outlet />
          </Suspense>
        </PageErrorBoundary>
      </PageArea>
    </div>
  )
}
