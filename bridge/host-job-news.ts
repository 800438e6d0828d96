import type { HostJobNews } from './types/host-job'

/** As many lines as the log of an export shows. */
const keptWords = 2000

/** A later word on a step takes the place of the one before; the latest lines of a log stay. */
export function keepNews(news: HostJobNews[], word: unknown): void {
  const step = stepOf(word)
  const known = step === undefined ? undefined : news.find(one => stepOf(one.word) === step)
  if (known) known.word = word
  else news.push({ at: Date.now(), word })
  if (news.length > keptWords) news.splice(news.findIndex(isLine), 1)
}

const isLine = ({ word }: HostJobNews) => stepOf(word) === undefined

function stepOf(word: unknown): string | undefined {
  const { phase, stepId, courseId, line, logLine } = (word ?? {}) as Record<string, unknown>
  return line || logLine ? undefined : String(stepId ?? courseId ?? phase)
}
