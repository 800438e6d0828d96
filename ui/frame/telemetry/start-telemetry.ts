import { getBridge } from '../bridge'
import { startDesktopTelemetry } from './desktop-telemetry'
import { startWebTelemetry } from './web-telemetry'

let isStarted = false

export function startTelemetry(): void {
  if (isStarted) return
  isStarted = true
  const bridge = getBridge()
  if (bridge) startDesktopTelemetry(bridge)
  else startWebTelemetry()
}
