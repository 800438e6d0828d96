/** What a run of upgrades tells, line by line. */
import type { RecookOutcome, RecookProgressEvent } from '../../../bridge/types/ue5'

const keptLines = 201

export const upgradeLog = (events: readonly RecookProgressEvent[]): string[] =>
  events.flatMap(event => lineOf(event) ?? []).slice(-keptLines)

function lineOf({ phase, line, courseTitle, outcome }: RecookProgressEvent) {
  if (phase === 'line' && line) {
    const title = courseTitle ? `[${courseTitle}] ` : ''
    // The host says most of them with the title already.
    return line.startsWith(title) ? line : title + line
  }
  return phase === 'courseDone' && outcome ? outcomeLine(outcome) : null
}

function outcomeLine({ courseTitle, ok, prepared, plugin, asNewVersion, error }: RecookOutcome) {
  if (!ok) return `✗ ${courseTitle}: FAILED — ${error || 'unknown error'}`
  if (prepared) {
    return `✓ ${courseTitle}: rebuilt for review — plugin ${plugin || '?'} (nothing published yet)`
  }
  const where = plugin ? ` — plugin ${plugin}` : ''
  return `✓ ${courseTitle}: published new version${where}${asNewVersion ? ' (local plugin kept)' : ''}`
}
