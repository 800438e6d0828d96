/*
 * Sends page views, the first input and the current login over the bridge. A new route pushes the
 * login before its page view, and a timer repeats the push for logins that change without a change
 * of page. Failed calls are ignored.
 */
import type { Bridge } from '../../../bridge/operations'
import { getSession } from '../session'
import { setPageCrashReportUser } from './crash-reports'
import { onFirstInput } from './first-input'
import { takeNewRoute, watchRouteChanges } from './route'

const signInRefreshMs = 60_000

/** Hands the page's usage events to the host, which sends them with its own. */
export function startDesktopTelemetry(bridge: Bridge): void {
  const ignore = () => {}

  function pushSignIn() {
    bridge.telemetrySetAuth(getSession()?.tokens.accessToken ?? null).catch(ignore)
    setPageCrashReportUser()
  }

  function reportRoute() {
    const target = takeNewRoute(true)
    if (target === null) return
    pushSignIn()
    bridge.telemetryTrack({ name: 'page.view', target }).catch(ignore)
  }

  // The watcher reports changes only, so the page open at the start is reported here.
  reportRoute()
  watchRouteChanges(reportRoute)
  onFirstInput(value => {
    bridge.telemetryTrack({ name: 'ui.firstInput', value }).catch(ignore)
  })
  setInterval(pushSignIn, signInRefreshMs)
}
