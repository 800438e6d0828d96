/*
 * Sends an administrator's reply after reading the conversation afresh. The write compares that
 * reading with the reply state: a reply that already went out is not repeated, and a colleague's
 * answer stops the sending with a warning. Success updates the cached conversation and may move
 * the inbox on; failure goes back into the reply state for the next attempt.
 */
import { useQueryClient } from '@tanstack/react-query'
import type { SupportStatus } from '../../../server/types/support'
import { ApiError } from '../../frame/api/request'
import { supportApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { isWorthRetrying } from '../../frame/refetch-intervals'
import { useWrite } from '../../frame/use-write'
import { showToast } from '../../kit/toast'
import type { InboxAction } from './inbox-state'
import { isIn, isSameReply, type SentReply } from './reply-state'
import { supportKey, supportThreadKey } from './support-queries'
import type { OpenReply } from './use-reply'

type Sending = SentReply & { status: SupportStatus; goOnTo: readonly string[] }

/** Sends a reply once, and none before its writer has heard of what a colleague answered meanwhile. */
export function useSendReply(
  threadId: string,
  { latest, dispatch }: Pick<OpenReply, 'latest' | 'dispatch'>,
  dispatchToInbox: (action: InboxAction) => void,
) {
  const cache = useQueryClient()
  const readThread = () => supportApi.adminGet(threadId)
  const { mutate } = useWrite({
    async write({ body, status }: Sending) {
      // Read when the write runs, not at render, so it includes what an earlier failed attempt
      // left behind.
      const { unanswered, known } = latest()
      const now = await readThread()
      const isLastOut = unanswered !== null && isIn(now, unanswered)
      // The same text is already in the conversation, so at most its status is still to be set.
      if (isLastOut && isSameReply(body, unanswered.body)) {
        return now.thread.status === status ? now : supportApi.adminSetStatus(threadId, status)
      }
      // With 3 messages known and 5 there now, only the last two are looked at. Players' messages
      // and automatic answers don't hold a reply back.
      const news = now.messages
        .slice(known)
        .findLast(({ author, automatic }) => author === 'admin' && !automatic)
      if (!news) return supportApi.adminReply(threadId, { body, status })
      // Passes on the new message count, so that the same answer need not stop the next attempt
      // too.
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
      cache.setQueryData(supportThreadKey(threadId), updated)
    },
    onFresh({ goOnTo }, updated) {
      dispatch({ type: 'all-fresh' })
      if (updated.messages.at(-1)?.emailError) {
        showToast("Reply saved, but the email didn't go out")
      } else showToast('Reply sent', 'success', { onlyOnce: true })
      if (goOnTo.length > 0) dispatchToInbox({ type: 'go-on', from: threadId, to: goOnTo })
    },
    // Only after an error worth retrying is the reply kept as unanswered; the next attempt then
    // checks whether it went out after all.
    onFailed: ({ body, after }, error) =>
      dispatch({
        type: 'send-failed',
        problem: failureText(error, 'The reply could not be sent'),
        unanswered: isWorthRetrying(error) ? { body, after } : null,
      }),
  })
  return mutate
}
