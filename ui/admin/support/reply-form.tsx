import { useLayoutEffect, useRef } from 'react'
import type {
  ReplyTemplate,
  SupportStatus,
  SupportThreadDetail,
} from '../../../server/types/support'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Field } from '../../kit/field'
import { FormTextarea } from '../../kit/form-input'
import { onFirstClick, preventDoubleSubmit } from '../../kit/second-click'
import { DraftButton } from './draft-button'
import type { InboxAction } from './inbox-state'
import { type ReplyAction, type ReplyState, refusalOf } from './reply-state'
import { fillNamePlaceholder, findPlaceholder, firstNameOf, longestReply } from './reply-texts'
import styles from './support.module.css'
import { TemplateChoice } from './template-choice'
import { useReply } from './use-reply'
import { useSendReply } from './use-send-reply'

export type ReplyFormProps = {
  detail: SupportThreadDetail
  templates: readonly ReplyTemplate[]
  /** The conversations after this one in the list. */
  followers: readonly string[]
  focusesReply: boolean
  dispatch: (action: InboxAction) => void
}

export function ReplyForm({
  detail,
  templates,
  followers,
  focusesReply,
  dispatch: dispatchToInbox,
}: ReplyFormProps) {
  const { thread, user, messages } = detail
  const { reply, latest, dispatch } = useReply(detail)
  const send = useSendReply(thread.id, { latest, dispatch }, dispatchToInbox)
  useLayoutEffect(() => dispatch({ type: 'conversation-read', detail }), [detail, dispatch])
  const area = useReplyArea(focusesReply, reply.selections)

  /** What the writer does keeps the conversation open, whatever the list does meanwhile. */
  const write = (action: ReplyAction) => {
    dispatch(action)
    dispatchToInbox({ type: 'write', id: thread.id })
  }

  const applyTemplate = (id: string) => {
    const template = templates.find(one => one.id === id)
    if (!template) return
    const filled = fillNamePlaceholder(template.body, firstNameOf(detail))
    write({ type: 'use-template', filled })
  }

  function submit(status: SupportStatus, goOnTo: readonly string[] = []) {
    // The second half of a double click can come before the buttons are drawn disabled.
    const { text, isSending } = latest()
    if (isSending) return
    const body = text.trim()
    const refusal = refusalOf(body)
    if (refusal) return dispatch(refusal)
    write({ type: 'send' })
    send({ body, after: messages.length, status, goOnTo })
  }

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
        <DraftButton {...{ reply, dispatch, detail, area }} />
        <TemplateChoice
          templates={templates}
          suggestedId={thread.suggestedTemplateId}
          onChoose={applyTemplate}
        />
      </div>
      <p role="status" className={classNames(styles.line, reply.line?.isWarning && styles.warning)}>
        {reply.line?.text}
      </p>
      <Field
        label="Reply"
        hint={
          thread.email
            ? `${user ? 'Shows in their app and is emailed' : 'Goes by email'} to ${thread.email} from the support mailbox.`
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
      <SendButtons reply={reply} followers={followers} submit={submit} />
    </form>
  )
}

/**
 * The field for the reply. It takes the focus from one reply to the next, and when a placeholder is to be
 * filled in.
 */
function useReplyArea(focusesReply: boolean, selections: number) {
  const area = useRef<HTMLTextAreaElement>(null)
  useLayoutEffect(() => {
    if (focusesReply) area.current?.focus()
  }, [focusesReply])
  useLayoutEffect(() => {
    const field = area.current
    if (!field || selections === 0) return
    field.focus()
    const placeholder = findPlaceholder(field.value)
    if (placeholder) field.setSelectionRange(placeholder.start, placeholder.end)
  }, [selections])
  return area
}

type SendButtonsProps = {
  reply: ReplyState
  followers: readonly string[]
  submit: (status: SupportStatus, goOnTo?: readonly string[]) => void
}

const SendButtons = ({ reply: { problem, isSending }, followers, submit }: SendButtonsProps) => (
  <div className={classNames(styles.tools, styles.sending)}>
    {problem && (
      <p role="alert" className={styles.problem}>
        {problem}
      </p>
    )}
    <Button
      type="submit"
      variant="primary"
      disabled={isSending}
      title="Send the reply and wait for the player's answer"
      onClick={preventDoubleSubmit}
    >
      {isSending ? 'Sending…' : 'Send'}
    </Button>
    {followers.length > 0 && (
      <Button
        disabled={isSending}
        title="Send the reply, wait for the player's answer, and open the next conversation in the list"
        onClick={onFirstClick(() => submit('waitingOnPlayer', followers))}
      >
        Send and next
      </Button>
    )}
    <Button
      disabled={isSending}
      title="Send the reply and close the conversation"
      onClick={onFirstClick(() => submit('closed'))}
    >
      Send and close
    </Button>
  </div>
)
