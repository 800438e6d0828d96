import { useQueryClient } from '@tanstack/react-query'
import type { RefObject } from 'react'
import { flushSync } from 'react-dom'
import type { SupportThreadDetail } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { supportListsKey, supportThreadKey } from './support-queries'
import type { OpenReply } from './use-reply'

type DraftButtonProps = Pick<OpenReply, 'reply' | 'dispatch'> & {
  detail: SupportThreadDetail
  area: RefObject<HTMLTextAreaElement | null>
}

const answersIn = (detail: SupportThreadDetail | undefined) =>
  detail?.messages.filter(({ author }) => author === 'admin').length

/** Has a draft made for the conversation, which joins what is written in the area. */
export function DraftButton({ reply, dispatch, detail, area }: DraftButtonProps) {
  const cache = useQueryClient()
  const { id } = detail.thread
  const threadKey = supportThreadKey(id)
  const ask = useWrite({
    write: (_answersBefore: number | undefined) => supportApi.adminDraft(id),
    stale: [threadKey, supportListsKey],
    onSaved(answersBefore, drafted) {
      const isAnswered = answersIn(cache.getQueryData(threadKey)) !== answersBefore
      const { selectionStart = 0, selectionEnd = 0 } = area.current ?? {}
      // It was drafted for a conversation that has moved on.
      flushSync(() => dispatch({ type: 'drafted', draft: isAnswered ? null : drafted }))
      // Whoever is typing goes on where they were: the draft has joined below.
      area.current?.setSelectionRange(selectionStart, selectionEnd)
      if (isAnswered) return
      cache.setQueryData<SupportThreadDetail>(
        threadKey,
        last => last && { ...last, draft: drafted },
      )
    },
    onFailed: (_, error) =>
      dispatch({ type: 'draft-failed', message: failureText(error, 'No draft could be made') }),
  })
  return (
    <Button
      size="sm"
      disabled={reply.isDrafting}
      title="Claude writes a reply from the templates and the whole conversation; read it, edit it if you need to, then send"
      onClick={() => {
        dispatch({ type: 'ask-for-draft' })
        ask.mutate(answersIn(detail))
      }}
    >
      {reply.isDrafting ? 'Drafting…' : reply.line ? 'Redraft' : 'Draft reply'}
    </Button>
  )
}
