/*
 * Draws one message of a support conversation, with its writer, time, text, attachments and any
 * failure to email it. The author decides which notes stand in the head: how it was delivered for
 * support, or a warning about an unverified sender for a player's email.
 */
import type { SupportMessage } from '../../../server/types/support'
import styles from './support.module.css'
import { attachmentsText, formatMessageTime } from './support-texts'

/**
 * hasAddress tells whether the player can be reached by email at all. It matters just for
 * support's messages that were not emailed and have no error.
 */
type Props = { message: SupportMessage; hasAddress: boolean }

export function SupportMessageView({ message, hasAddress }: Props) {
  // Any author other than "admin" is shown as the player. In the markup false becomes undefined,
  // because React would write a false data attribute out as "false" and a selector for the bare
  // attribute would match it.
  const isSupport = message.author === 'admin'
  return (
    <article className={styles.message} data-support={isSupport || undefined}>
      <header className={styles.messageHead}>
        <strong>{message.authorName ?? (isSupport ? 'Support' : 'Player')}</strong>
        <time dateTime={message.createdAt}>{formatMessageTime(message.createdAt)}</time>
        {isSupport ? (
          <>
            {message.automatic && (
              <span title="Sent automatically when the conversation arrived; nobody wrote it">
                sent automatically
              </span>
            )}
            {message.emailed && <span>emailed</span>}
            {!message.emailed && !message.emailError && !hasAddress && (
              <span>in-app only (no email address)</span>
            )}
          </>
        ) : (
          message.via === 'email' && (
            <span
              className={styles.warning}
              title="An email's From address can be forged. Don't change an account on an emailed request alone."
            >
              by email, sender not verified
            </span>
          )
        )}
      </header>
      <p className={styles.body}>{message.body}</p>
      {message.attachments.length > 0 && (
        <p className={styles.fact}>
          Attachments (in the Support folder of the mailbox): {attachmentsText(message)}
        </p>
      )}
      {message.emailError && <p className={styles.problem}>Email not sent: {message.emailError}</p>}
    </article>
  )
}
