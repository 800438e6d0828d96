/** The reply form of one conversation. */
import type { SupportDraft } from '../../../server/types/support'
import { draftStatusLine, type StatusLine, withTemplate } from './reply-texts'

export type ReplyState = {
  text: string
  /** Typed in, or filled from a template: no draft that arrives by itself may replace it. */
  isTouched: boolean
  /** What is wrong with the reply. */
  problem: string | null
  line: StatusLine | null
  /** The conversation's draft when it was last looked at. */
  seenDraft: SupportDraft | null
  /** Grows when the first placeholder is to be selected. */
  selections: number
}

export type ReplyAction =
  | { type: 'type'; text: string }
  | { type: 'use-template'; filled: string }
  /** It came with the conversation. */
  | { type: 'draft-arrived'; draft: SupportDraft | null }
  /** It was asked for in this form. */
  | { type: 'drafted'; draft: SupportDraft }
  | { type: 'draft-failed'; message: string }
  | { type: 'refuse'; problem: string; selects?: boolean }
  | { type: 'sent' }

const bodyOf = (draft: SupportDraft | null) => (draft?.action === 'reply' && draft.body) || ''

export const startReply = (draft: SupportDraft | null): ReplyState => ({
  text: bodyOf(draft),
  isTouched: false,
  problem: null,
  line: draft && draftStatusLine(draft),
  seenDraft: draft,
  selections: 0,
})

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
    case 'draft-arrived': {
      const { draft } = action
      // Text that stands there may have been read already, and be sent the next moment.
      if (!draft || state.isTouched || state.text) return { ...state, seenDraft: draft }
      return { ...startReply(draft), selections: state.selections }
    }
    case 'drafted': {
      const { draft } = action
      const line = draftStatusLine(draft)
      if (!bodyOf(draft)) return { ...state, line }
      return { ...state, text: bodyOf(draft), isTouched: false, problem: null, line }
    }
    case 'draft-failed':
      return { ...state, line: { text: action.message, isWarning: true } }
    case 'refuse':
      return {
        ...state,
        problem: action.problem,
        selections: state.selections + (action.selects ? 1 : 0),
      }
    case 'sent':
      // The draft that was answered may still come with the conversation for a moment.
      return { ...startReply(null), seenDraft: state.seenDraft, selections: state.selections }
  }
}
