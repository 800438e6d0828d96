import type { HostJobNews } from './types/host-job'

/** As many as the log of an export shows. */
const keptLines = 2000

/** Of each step the first and the latest word stay, and of a log the latest lines. */
export function keepNews(news: HostJobNews[], word: unknown): void {
  const step = stepOf(word)
  const said = step === undefined ? [] : news.filter(one => stepOf(one.word) === step)
  const latest = { at: Date.now(), word }
  if (said[1]) news[news.indexOf(said[1])] = latest
  else news.push(latest)
  const lines = news.filter(one => stepOf(one.word) === undefined)
  if (lines.length > keptLines) news.splice(news.indexOf(lines[0]!), 1)
}

function stepOf(word: unknown): string | undefined {
  const { phase, stepId, courseId, line, logLine } = (word ?? {}) as Record<string, unknown>
  return line || logLine ? undefined : String(stepId ?? courseId ?? phase)
}
