import { statusWords } from '../../bridge/status-words'
import type { HttpAnswer } from './http-request'

/** What to tell of a refused request: "presign upload failed (403): {…}". */
export async function refusalText(answer: HttpAnswer, label: string): Promise<string> {
  let body = await answer.text().catch(() => '')
  try {
    body = JSON.stringify(JSON.parse(body))
  } catch {
    // Not JSON: the text says it as well as it can.
  }
  return `${label} failed (${answer.status}): ${refusalWords(answer.status, body)}`
}

/** Nothing at all, or a web page, comes from a server that could not say what is wrong. */
export const refusalWords = (status: number, body: string) =>
  /^\s*(<|$)/.test(body) ? statusWords(status) : body

/** Hotels and trains answer with a sign-in page in the place of any server. */
export function parseAnswer<T>(text: string, label: string): T {
  try {
    return JSON.parse(text)
  } catch (error) {
    const message = `${label}: the answer can't be read. Does this network want you to sign in first?`
    throw new Error(message, { cause: error })
  }
}
