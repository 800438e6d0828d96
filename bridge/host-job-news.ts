import type { HostJobNews } from './types/host-job'

/** As many as the log of an export shows. */
const keptLines = 2000

/** A later word on a step takes the place of the one before; of a log the latest lines stay. */
export function keepNews(news: HostJobNews[], word: unknown): void {
  const step = stepOf(word)
  const index = step === undefined ? -1 : news.findIndex(one => stepOf(one.word) === step)
  const at = news[index]?.at
  if (at !== undefined) news[index] = { at, word }
  else news.push({ at: Date.now(), word })
  const lines = news.filter(one => stepOf(one.word) === undefined)
  if (lines.length > keptLines) news.splice(news.indexOf(lines[0]!), 1)
}

function stepOf(word: unknown): string | undefined {
  const { phase, stepId, courseId, line, logLine } = (word ?? {}) as Record<string, unknown>
  return line || logLine ? undefined : String(stepId ?? courseId ?? phase)
}
