import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useLayoutEffect, useReducer, useRef } from 'react'
import type { SupportStatus, SupportThreadDetail } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Field } from '../../kit/field'
import { FormTextarea } from '../../kit/form-input'
import { SelectField } from '../../kit/select-field'
import { showToast } from '../../kit/toast'
import type { ReplyComposerProps } from './reply-composer'
import { type ReplyAction, replyReducer, startReply } from './reply-state'
import { fillNamePlaceholder, findPlaceholder, firstNameOf, longestReply } from './reply-texts'
import styles from './support.module.css'
import { supportListsKey, supportThreadKey, useApplyThread } from './support-queries'

type Sending = { body: string; status: SupportStatus; goOnTo: string | null }

const answersIn = (detail: SupportThreadDetail | undefined) =>
  detail?.messages.filter(({ author }) => author === 'admin').length

export function ReplyForm({
  detail,
  templates,
  nextId,
  focusesReply,
  dispatch: tellInbox,
}: ReplyComposerProps) {
  const { thread, draft } = detail
  const cache = useQueryClient()
  const apply = useApplyThread()
  const area = useRef<HTMLTextAreaElement>(null)
  const isSending = useRef(false)
  const [reply, dispatch] = useReducer(replyReducer, draft, startReply)
  if (draft !== reply.seenDraft) dispatch({ type: 'draft-arrived', draft })

  /** What the writer does keeps the conversation open, whatever the list does meanwhile. */
  const write = (action: ReplyAction) => {
    dispatch(action)
    tellInbox({ type: 'write', id: thread.id })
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

  const ask = useMutation({
    mutationFn: () => supportApi.adminDraft(thread.id),
    onMutate: () => answersIn(detail),
    onSuccess: (drafted, _, answersBefore) => {
      const key = supportThreadKey(thread.id)
      const isAnswered = answersIn(cache.getQueryData(key)) !== answersBefore
      // It was drafted for a conversation that has moved on.
      if (isAnswered) return
      if (!isSending.current) dispatch({ type: 'drafted', draft: drafted })
      cache.setQueryData<SupportThreadDetail>(key, last => last && { ...last, draft: drafted })
      return Promise.all(
        [key, supportListsKey].map(queryKey => cache.invalidateQueries({ queryKey })),
      )
    },
    onError: error =>
      dispatch({ type: 'draft-failed', message: failureText(error, 'No draft could be made') }),
  })

  const send = useMutation({
    mutationFn: ({ body, status }: Sending) => supportApi.adminReply(thread.id, { body, status }),
    onSuccess: async (updated, { goOnTo }) => {
      dispatch({ type: 'sent' })
      await apply(updated)
      if (updated.messages.at(-1)?.emailError) {
        showToast("Reply saved, but the email didn't go out")
      } else showToast('Reply sent', 'success')
      if (goOnTo) tellInbox({ type: 'go-on', from: thread.id, to: goOnTo })
    },
    onError: error =>
      dispatch({ type: 'refuse', problem: failureText(error, 'The reply could not be sent') }),
    onSettled: () => {
      isSending.current = false
    },
  })

  function submit(status: SupportStatus, goOnTo: string | null = null) {
    const body = reply.text.trim()
    const placeholder = findPlaceholder(body)
    // The second half of a double click can come before the buttons are drawn disabled.
    if (isSending.current) return
    if (!body) return dispatch({ type: 'refuse', problem: 'Write a reply.' })
    if (placeholder) {
      const problem = `Fill in ${placeholder.text} first.`
      return dispatch({ type: 'refuse', problem, selects: true })
    }
    isSending.current = true
    tellInbox({ type: 'write', id: thread.id })
    send.mutate({ body, status, goOnTo })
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
          disabled={ask.isPending}
          title="Claude writes a reply from the templates and the whole conversation; read it, edit it if you need to, then send"
          onClick={() => ask.mutate()}
        >
          {ask.isPending ? 'Drafting…' : reply.line ? 'Redraft' : 'Draft reply'}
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
          readOnly={send.isPending}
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
          disabled={send.isPending}
          title="Send the reply and wait for the player's answer"
        >
          {send.isPending ? 'Sending…' : 'Send'}
        </Button>
        {nextId && (
          <Button
            disabled={send.isPending}
            title="Send the reply, wait for the player's answer, and open the next conversation in the list"
            onClick={() => submit('waitingOnPlayer', nextId)}
          >
            Send and next
          </Button>
        )}
        <Button
          disabled={send.isPending}
          title="Send the reply and close the conversation"
          onClick={() => submit('closed')}
        >
          Send and close
        </Button>
      </div>
    </form>
  )
}
