import { useQueryClient } from '@tanstack/react-query'
import { useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import type {
  ReplyTemplate,
  SupportStatus,
  SupportThreadDetail,
} from '../../../server/types/support'
import { ApiError } from '../../frame/api/request'
import { supportApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { isPassing } from '../../frame/until-read'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Field } from '../../kit/field'
import { FormTextarea } from '../../kit/form-input'
import { onFirstClick, sendOnFirstClick } from '../../kit/second-click'
import { SelectField } from '../../kit/select-field'
import { showToast } from '../../kit/toast'
import type { InboxAction } from './inbox-state'
import { isIn, isSameReply, type ReplyAction, type SentReply } from './reply-state'
import { fillNamePlaceholder, findPlaceholder, firstNameOf, longestReply } from './reply-texts'
import styles from './support.module.css'
import { supportKey, supportListsKey, supportThreadKey } from './support-queries'
import { useReply } from './use-reply'

export type ReplyFormProps = {
  detail: SupportThreadDetail
  templates: readonly ReplyTemplate[]
  /** The conversations after this one in the list. */
  followers: readonly string[]
  focusesReply: boolean
  dispatch: (action: InboxAction) => void
}

type Sending = SentReply & { status: SupportStatus; goOnTo: readonly string[] }

const answersIn = (detail: SupportThreadDetail | undefined) =>
  detail?.messages.filter(({ author }) => author === 'admin').length

export function ReplyForm({
  detail,
  templates,
  followers,
  focusesReply,
  dispatch: dispatchToInbox,
}: ReplyFormProps) {
  const { thread, messages } = detail
  const cache = useQueryClient()
  const area = useRef<HTMLTextAreaElement>(null)
  const { reply, latest, dispatch } = useReply(detail)
  const threadKey = supportThreadKey(thread.id)

  useLayoutEffect(() => dispatch({ type: 'conversation-read', detail }), [detail, dispatch])

  /** What the writer does keeps the conversation open, whatever the list does meanwhile. */
  const write = (action: ReplyAction) => {
    dispatch(action)
    dispatchToInbox({ type: 'write', id: thread.id })
  }

  useLayoutEffect(() => {
    if (focusesReply) area.current?.focus()
  }, [focusesReply])

  useLayoutEffect(() => {
    const field = area.current
    if (!field || reply.selections === 0) return
    field.focus()
    const placeholder = findPlaceholder(field.value)
    if (placeholder) field.setSelectionRange(placeholder.start, placeholder.end)
  }, [reply.selections])

  const ask = useWrite({
    write: (_answersBefore: number | undefined) => supportApi.adminDraft(thread.id),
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

  const readThread = () => supportApi.adminGet(thread.id)
  const send = useWrite({
    async write({ body, status }: Sending) {
      const { unanswered, known } = latest()
      const now = await readThread()
      const isLastOut = unanswered !== null && isIn(now, unanswered)
      if (isLastOut && isSameReply(body, unanswered.body)) {
        return now.thread.status === status ? now : supportApi.adminSetStatus(thread.id, status)
      }
      const news = now.messages
        .slice(known)
        .findLast(({ author, automatic }) => author === 'admin' && !automatic)
      if (!news) return supportApi.adminReply(thread.id, { body, status })
      dispatch({ type: 'warned', known: now.messages.length })
      const what = isLastOut
        ? 'Your last reply did go out.'
        : `${news.authorName ?? 'A colleague'} has answered meanwhile.`
      throw new ApiError(`${what} Send this one too if it's still needed.`, 409)
    },
    async findMade(sent) {
      const now = await readThread()
      return isIn(now, sent) ? now : undefined
    },
    stale: [supportKey],
    onSaved(_, updated) {
      dispatch({ type: 'sent' })
      cache.setQueryData(threadKey, updated)
    },
    onFresh({ goOnTo }, updated) {
      dispatch({ type: 'all-fresh' })
      if (updated.messages.at(-1)?.emailError) {
        showToast("Reply saved, but the email didn't go out")
      } else showToast('Reply sent', 'success', { onlyOnce: true })
      if (goOnTo.length > 0) dispatchToInbox({ type: 'go-on', from: thread.id, to: goOnTo })
    },
    onFailed: ({ body, after }, error) =>
      dispatch({
        type: 'send-failed',
        problem: failureText(error, 'The reply could not be sent'),
        unanswered: isPassing(error) ? { body, after } : null,
      }),
  })

  function submit(status: SupportStatus, goOnTo: readonly string[] = []) {
    // The second half of a double click can come before the buttons are drawn disabled.
    const { text, isSending } = latest()
    if (isSending) return
    const body = text.trim()
    const placeholder = findPlaceholder(body)
    if (!body) return dispatch({ type: 'refuse', problem: 'Write a reply.' })
    if (placeholder) {
      const problem = `Fill in ${placeholder.text} first.`
      return dispatch({ type: 'refuse', problem, selects: true })
    }
    write({ type: 'send' })
    send.mutate({ body, after: messages.length, status, goOnTo })
  }

  const applyTemplate = (id: string) => {
    const template = templates.find(one => one.id === id)
    if (!template) return
    const filled = fillNamePlaceholder(template.body, firstNameOf(detail))
    write({ type: 'use-template', filled })
  }
  const suggested = templates.find(({ id }) => id === thread.suggestedTemplateId)

  return (
    <form
      className={styles.reply}
      aria-label="Reply"
      onSubmit={event => {
        event.preventDefault()
        submit('waitingOnPlayer')
      }}
    >
      <div className={styles.tools}>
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
        {suggested && (
          <Button
            size="sm"
            title={`Fill the reply with the "${suggested.title}" template, which this conversation's words point to`}
            onClick={() => applyTemplate(suggested.id)}
          >
            Use suggested: {suggested.title}
          </Button>
        )}
        {templates.length > 0 && (
          <div
            className={styles.templateSelect}
            title="Fill the reply with a template, then edit it before sending"
          >
            <SelectField
              aria-label="Start from a template"
              placeholder={suggested ? 'Another template…' : 'Start from a template…'}
              value={null}
              menuPlacement="auto"
              menuPortalTarget={document.body}
              options={templates.map(({ id, title }) => ({ value: id, label: title }))}
              onChange={applyTemplate}
            />
          </div>
        )}
      </div>
      <p role="status" className={classNames(styles.line, reply.line?.isWarning && styles.warning)}>
        {reply.line?.text}
      </p>
      <Field
        label="Reply"
        hint={
          thread.email
            ? `Shows in their app and is emailed to ${thread.email} from the support mailbox.`
            : 'Shows in their app (no email address on file).'
        }
      >
        <FormTextarea
          ref={area}
          rows={10}
          maxLength={longestReply}
          className={styles.area}
          readOnly={reply.isSending}
          value={reply.text}
          onChange={event => write({ type: 'type', text: event.target.value })}
        />
      </Field>
      <div className={classNames(styles.tools, styles.sending)}>
        {reply.problem && (
          <p role="alert" className={styles.problem}>
            {reply.problem}
          </p>
        )}
        <Button
          type="submit"
          variant="primary"
          disabled={reply.isSending}
          title="Send the reply and wait for the player's answer"
          onClick={sendOnFirstClick}
        >
          {reply.isSending ? 'Sending…' : 'Send'}
        </Button>
        {followers.length > 0 && (
          <Button
            disabled={reply.isSending}
            title="Send the reply, wait for the player's answer, and open the next conversation in the list"
            onClick={onFirstClick(() => submit('waitingOnPlayer', followers))}
          >
            Send and next
          </Button>
        )}
        <Button
          disabled={reply.isSending}
          title="Send the reply and close the conversation"
          onClick={onFirstClick(() => submit('closed'))}
        >
          Send and close
        </Button>
      </div>
    </form>
  )
}
