import { useQueryClient } from '@tanstack/react-query'
import { useLayoutEffect, useRef } from 'react'
import type { SupportStatus, SupportThread } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'
import { useWrite } from '../../frame/use-write'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import { ReplyForm, type ReplyFormProps } from './reply-form'
import styles from './support.module.css'
import { SupportMessageView } from './support-message'
import { supportKey, supportThreadKey } from './support-queries'
import { accountText, playerText, sourceText, statusLabel, statusLooks } from './support-texts'

/** One conversation. It needs a `key`: everything typed in it belongs to this one alone. */
export function ReplyComposer(props: ReplyFormProps) {
  const { detail, dispatch } = props
  const { thread, user, messages, otherThreads } = detail
  const panel = useRef<HTMLDivElement>(null)
  const lastAnswer = messages.findLastIndex(({ author }) => author === 'admin')
  // The newest message and the reply are at the end.
  // biome-ignore lint/correctness/useExhaustiveDependencies: an answer that is sent pushes the reply down
  useLayoutEffect(() => {
    panel.current?.scrollTo(0, panel.current.scrollHeight)
  }, [lastAnswer])

  return (
    <div ref={panel} className={styles.panel}>
      <ThreadHeader thread={thread} onTouch={() => dispatch({ type: 'write', id: thread.id })} />
      <dl className={styles.player}>
        <dt>Player:</dt>
        <dd>{playerText(detail)}</dd>
        <dt>Came from:</dt>
        <dd>{sourceText(thread)}</dd>
        {user ? (
          <>
            <dt>Account:</dt>
            <dd>{accountText(user)}</dd>
          </>
        ) : (
          <dd className={styles.noAccount}>
            {thread.email
              ? 'No account holds this address; replies go by email only.'
              : 'No account and no email address.'}
          </dd>
        )}
      </dl>
      {otherThreads.length > 0 && (
        <section className={styles.others}>
          <h3>Their other conversations</h3>
          {otherThreads.map(({ id, number, subject, status }) => (
            <Button
              key={id}
              size="sm"
              title={`Open #${number}: ${subject}`}
              onClick={() => dispatch({ type: 'choose', id })}
            >
              #{number} {subject} · {statusLabel(status)}
            </Button>
          ))}
        </section>
      )}
      <ol className={styles.messages} aria-label="Messages">
        {messages.map(message => (
          <li key={message.id}>
            <SupportMessageView message={message} hasAddress={thread.email !== null} />
          </li>
        ))}
      </ol>
      <ReplyForm {...props} />
    </div>
  )
}

function ThreadHeader({ thread, onTouch }: { thread: SupportThread; onTouch: () => void }) {
  const cache = useQueryClient()
  const setStatus = useWrite({
    write: (status: SupportStatus) => supportApi.adminSetStatus(thread.id, status),
    stale: [supportKey],
    onSaved: (_, updated) => cache.setQueryData(supportThreadKey(thread.id), updated),
  })
  const button = (label: string, status: SupportStatus, title: string) => (
    <Button
      size="sm"
      title={title}
      disabled={setStatus.isPending}
      onClick={onFirstClick(() => {
        onTouch()
        setStatus.mutate(status)
      })}
    >
      {label}
    </Button>
  )

  return (
    <header className={styles.threadHead}>
      <h2>{thread.subject}</h2>
      <Badge tone={statusLooks[thread.status]?.tone}>{statusLabel(thread.status)}</Badge>
      <span className={styles.fact}>#{thread.number}</span>
      <div className={styles.threadActions}>
        {thread.status === 'open' &&
          button(
            'Mark waiting',
            'waitingOnPlayer',
            'Mark it as waiting on the player without replying (you answered elsewhere)',
          )}
        {thread.status === 'closed'
          ? button('Reopen', 'open', 'Move this conversation back to Needs reply')
          : button('Close', 'closed', 'Close this conversation without replying')}
      </div>
    </header>
  )
}
