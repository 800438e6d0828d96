import type { LogIdKey, LogLine, LogSearchReply } from '../../../../server/types/telemetry'
import type { StoredLine } from './logs'

const ids: LogIdKey[] = ['roundId', 'matchId', 'sessionId', 'installId', 'courseId', 'shkDevice']

const severe = new Map([
  ['warning', ['Warning', 'Error', 'Fatal']],
  ['error', ['Error', 'Fatal']],
])

/** The newest lines that fit, in the order they were written. */
export function searchLogs(lines: StoredLine[], query: URLSearchParams): LogSearchReply {
  const now = Date.now()
  const asked = (key: string) => query.get(key) ?? ''
  const minutesMs = Number(query.get('minutes') ?? 10) * 60_000
  const around = Date.parse(asked('around'))
  const isMoment = !Number.isNaN(around)
  const from = Date.parse(asked('from')) || Date.parse(lines[0]?.time ?? '') || now
  const startMs = isMoment ? around - minutesMs : from
  const endMs = isMoment ? around + minutesMs : now

  const levels = severe.get(asked('minLevel'))
  const text = asked('text').toLowerCase()
  const found = lines.filter(line => {
    const time = Date.parse(line.time)
    return (
      time >= startMs &&
      time <= endMs &&
      (!levels || levels.includes(line.level)) &&
      (!asked('app') || line.app === asked('app')) &&
      (!asked('job') || line.job === asked('job')) &&
      (asked('hideTesting') !== 'true' || (line.channel ?? 'prod') === 'prod') &&
      ids.every(key => !asked(key) || line[key]?.toLowerCase() === asked(key).toLowerCase()) &&
      line.message.toLowerCase().includes(text)
    )
  })
  return {
    lines: found.slice(-Number(query.get('limit') ?? 500)).map(shown),
    start: new Date(startMs).toISOString(),
    end: new Date(endMs).toISOString(),
  }
}

/** These ids only serve to find a line. */
const shown = ({ roundId: _, courseId: __, shkDevice: ___, ...line }: StoredLine): LogLine => line
