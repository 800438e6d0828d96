/** Reply templates and what becomes of them in a reply. */
import type {
  ReplyTemplateRecord,
  SupportDraft,
  SupportThreadDetail,
} from '../../../server/types/support'

export const longestReply = 10_000
export const longestTitle = 80

export const blankTemplate: ReplyTemplateRecord = {
  title: '',
  keywords: [],
  body: 'Hi {name},\n\n\n\nThe Tesk Golf team',
}

/** None when the first word looks like no name: a greeting by a nickname reads worse than none. */
export function firstNameOf({ thread, user }: Pick<SupportThreadDetail, 'thread' | 'user'>) {
  const [first = ''] = (thread.name ?? user?.displayName ?? '').trim().split(/\s+/)
  return /^\p{Lu}[\p{L}'’-]*$/u.test(first) ? first : null
}

/** "Hi {name}," becomes "Hi Anna,", or "Hi," without a name. */
export const fillNamePlaceholder = (body: string, firstName: string | null): string =>
  body.replace(/( ?)\{name\}/g, (_, space: string) => (firstName ? space + firstName : ''))

export type Placeholder = { start: number; end: number; text: string }

/** What the writer has to type over, such as "{device}". */
export function findPlaceholder(reply: string): Placeholder | null {
  const found = /\{[^{}\r\n]+\}/.exec(reply)
  if (!found) return null
  const [text] = found
  return { start: found.index, end: found.index + text.length, text }
}

/** A template joins what is written already. */
export const withTemplate = (reply: string, filled: string): string =>
  reply.trim() ? `${reply.trimEnd()}\n\n${filled}` : filled

export type StatusLine = { text: string; isWarning: boolean }

export function draftStatusLine({ action, template, reason }: SupportDraft): StatusLine {
  if (action !== 'reply') {
    return { text: `Nothing to answer: ${reason ?? ''} Close it if you agree.`, isWarning: true }
  }
  const text = template
    ? `Drafted from "${template}". Read it before you send.`
    : 'No template covers this, so the draft points to Discord. Read it before you send.'
  return { text, isWarning: false }
}

export const parseKeywords = (text: string): string[] =>
  text
    .split(',')
    .map(keyword => keyword.trim().toLowerCase())
    .filter(Boolean)
