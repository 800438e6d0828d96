/** The reply form of one conversation. */
import type { SupportDraft, SupportThreadDetail } from '../../../server/types/support'
import { draftStatusLine, findPlaceholder, type StatusLine, withTemplate } from './reply-texts'

/** A reply as it left, and how many messages the conversation had then. */
export type SentReply = { body: string; after: number }

export type ReplyState = {
  text: string
  /** Typed in, or filled from a template: nothing may replace it. */
  isTouched: boolean
  /** What is wrong with the reply. */
  problem: string | null
  line: StatusLine | null
  /** The conversation's draft when it was last looked at. */
  seenDraft: SupportDraft | null
  /** Grows when the first placeholder is to be selected. */
  selections: number
  isDrafting: boolean
  /** Until all that the reply changes is fresh. */
  isSending: boolean
  /** It got no answer, and may have gone out all the same. */
  unanswered: SentReply | null
  /** How many messages the writer knew when the reply was begun, or was told of since. */
  known: number
}

export type ReplyAction =
  | { type: 'type'; text: string }
  | { type: 'use-template'; filled: string }
  | { type: 'conversation-read'; detail: SupportThreadDetail }
  | { type: 'ask-for-draft' }
  /** It was asked for in this form; null when the conversation has moved on meanwhile. */
  | { type: 'drafted'; draft: SupportDraft | null }
  | { type: 'draft-failed'; message: string }
  | { type: 'refuse'; problem: string; selects?: boolean }
  | { type: 'send' }
  | { type: 'sent' }
  | { type: 'all-fresh' }
  /** Of a colleague's reply, before this one goes out. */
  | { type: 'warned'; known: number }
  | { type: 'send-failed'; problem: string; unanswered: SentReply | null }

const bodyOf = (draft: SupportDraft | null) => (draft?.action === 'reply' && draft.body) || ''

export const startReply = (draft: SupportDraft | null, known = 0): ReplyState => ({
  text: bodyOf(draft),
  isTouched: false,
  problem: null,
  line: draft && draftStatusLine(draft),
  seenDraft: draft,
  selections: 0,
  isDrafting: false,
  isSending: false,
  unanswered: null,
  known,
})

/** Whether leaving the conversation must not end it. */
export const isUnfinished = (reply: ReplyState): boolean =>
  (reply.isTouched && reply.text.trim() !== '') ||
  reply.isDrafting ||
  reply.isSending ||
  reply.unanswered !== null

const wordsOf = (text: string) => text.trim().replace(/\s+/g, ' ')

export const isSameReply = (one: string, other: string): boolean => wordsOf(one) === wordsOf(other)

/** Whether the conversation holds a reply whose answer was lost. */
export const isIn = ({ messages }: SupportThreadDetail, { body, after }: SentReply): boolean =>
  messages.slice(after).some(one => one.author === 'admin' && isSameReply(one.body, body))

/** Null when the text may go out. */
export function refusalOf(text: string): ReplyAction | null {
  if (!text) return { type: 'refuse', problem: 'Write a reply.' }
  const placeholder = findPlaceholder(text)
  if (!placeholder) return null
  return { type: 'refuse', problem: `Fill in ${placeholder.text} first.`, selects: true }
}

const emptied = { text: '', isTouched: false, problem: null, line: null }

export function replyReducer(state: ReplyState, action: ReplyAction): ReplyState {
  switch (action.type) {
    case 'type':
      return { ...state, text: action.text, isTouched: true }
    case 'use-template':
      return {
        ...state,
        text: withTemplate(state.text, action.filled),
        isTouched: true,
        problem: null,
        selections: state.selections + 1,
      }
    case 'conversation-read': {
      const { detail } = action
      const { unanswered } = state
      // An older answer of the server may come last.
      const read = { ...state, known: Math.max(state.known, detail.messages.length) }
      if (unanswered && !state.isSending && isIn(detail, unanswered)) {
        const isStillThere = isSameReply(state.text, unanswered.body)
        const left = isStillThere ? emptied : { problem: null }
        return { ...read, ...left, seenDraft: detail.draft, unanswered: null }
      }
      const { draft } = detail
      const begun = state.text ? state : read
      if (draft === state.seenDraft) return begun
      // Text that stands there may have been read already, and be sent the next moment.
      if (!draft || state.isTouched || state.text) return { ...begun, seenDraft: draft }
      return { ...begun, text: bodyOf(draft), line: draftStatusLine(draft), seenDraft: draft }
    }
    case 'ask-for-draft':
      return { ...state, isDrafting: true }
    case 'drafted': {
      const { draft } = action
      const asked = { ...state, isDrafting: false }
      if (!draft || state.isSending) return asked
      const line = draftStatusLine(draft)
      const body = bodyOf(draft)
      if (!body) return { ...asked, line }
      const text = state.isTouched ? withTemplate(state.text, body) : body
      return { ...asked, text, problem: null, line }
    }
    case 'draft-failed':
      return { ...state, isDrafting: false, line: { text: action.message, isWarning: true } }
    case 'refuse':
      return {
        ...state,
        problem: action.problem,
        selections: state.selections + (action.selects ? 1 : 0),
      }
    case 'send':
      return { ...state, isSending: true }
    case 'sent':
      // The draft that was answered may still come with the conversation for a moment.
      return { ...state, ...emptied, unanswered: null }
    case 'all-fresh':
      return { ...state, isSending: false }
    case 'warned':
      return { ...state, known: action.known }
    case 'send-failed':
      return {
        ...state,
        isSending: false,
        problem: action.problem,
        unanswered: action.unanswered,
      }
  }
}
