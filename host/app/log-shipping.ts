import { format } from 'node:util'
import type { HostBuildConfig } from '../../bridge/build-config'
import { withoutQueries } from '../../bridge/without-queries'

const bufferSize = 5000
const flushPeriod = 5000

const verbosities = { log: 'Log', info: 'Display', warn: 'Warning', error: 'Error' } as const

interface IngestLogLine {
  _time: string
  verbosity: (typeof verbosities)[keyof typeof verbosities]
  message: string
}

export interface LogLabels {
  appVersion: string
  /** The release channel, or "local" for a build that isn't packaged. */
  channel: string
}

export interface LogShipper {
  /** Labels the lines that are sent from now on. */
  setSession(installId: string, sessionId: string): void
  flushShippedLog(): Promise<void>
}

/** Sends what the host prints to the log service; without its token nothing is gathered. */
export function startLogShipping(
  config: HostBuildConfig,
  labels: LogLabels,
  target: Pick<Console, keyof typeof verbosities> = console,
): LogShipper {
  let lines: IngestLogLine[] = []
  let installId = ''
  let sessionId = ''
  const { logIngestUrl, logIngestToken: token } = config
  const active = token !== '' && logIngestUrl !== ''
  const dataset = encodeURIComponent(config.logIngestDataset || 'tesk-golf-sim')

  async function flushShippedLog(): Promise<void> {
    if (!active || lines.length === 0) return
    const taken = lines
    lines = []
    const shipped = taken.map(line => ({
      ...line,
      source: 'launcher',
      ...(installId && { install_id: installId }),
      launcher_session_id: sessionId,
      app_version: labels.appVersion,
      channel: labels.channel,
      platform: process.platform,
    }))
    const accepted = await fetch(`${logIngestUrl}/v1/datasets/${dataset}/ingest`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(shipped),
      signal: AbortSignal.timeout(10_000),
    })
      .then(async response => {
        await response.body?.cancel()
        return response.ok
      })
      .catch(() => false)
    if (!accepted) lines = [...taken, ...lines].slice(-bufferSize)
  }

  if (active) {
    for (const level of Object.keys(verbosities) as (keyof typeof verbosities)[]) {
      const write = target[level].bind(target)
      target[level] = (...args: unknown[]) => {
        write(...args)
        if (lines.length >= bufferSize) lines.shift()
        lines.push({
          _time: new Date().toISOString(),
          verbosity: verbosities[level],
          message: withoutQueries(format(...args)).slice(0, 8000),
        })
      }
    }
    setInterval(flushShippedLog, flushPeriod).unref()
  }
  return {
    setSession(install, session) {
      installId = install
      sessionId = session
    },
    flushShippedLog,
  }
}
