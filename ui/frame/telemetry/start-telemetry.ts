/*
 * Starts crash reports and then either desktop or web telemetry, depending on whether there is a
 * bridge; repeated calls do nothing.
 */
import { getBridge } from '../bridge'
import { startCrashReports } from './crash-reports'
import { startDesktopTelemetry } from './desktop-telemetry'
import { startWebTelemetry } from './web-telemetry'

let isStarted = false

export function startTelemetry(): void {
  if (isStarted) return
  isStarted = true
  // Comes first because `startDesktopTelemetry` sets the crash-report user at once, which has no
  // effect before the client is loading.
  startCrashReports()
  const bridge = getBridge()
  if (bridge) startDesktopTelemetry(bridge)
  else startWebTelemetry()
}
