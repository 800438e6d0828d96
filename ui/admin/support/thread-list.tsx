/*
 * Shows one conversation as a button in the inbox list, with its subject, number, player, last
 * message and time. It keeps no state: the parent says whether it is selected and hears of a click
 * through onChoose.
 */
import type { SupportThreadListItem } from '../../../server/types/support'
import { Badge } from '../../kit/badge'
import styles from './support.module.css'
import { formatMessageTime, threadPlayerLabel } from './support-texts'

type ItemProps = {
  thread: SupportThreadListItem
  isSelected: boolean
  /**
   * Shown only along with a suggested template or a ready draft, since the row of badges depends
   * on those two. A topic alone adds nothing.
   */
  topic: string | undefined
  onChoose: () => void
}

/**
 * For an item that isn't selected, undefined leaves the aria-current attribute out altogether.
 */
export function ThreadListItem({ thread, isSelected, topic, onChoose }: ItemProps) {
  const { number, subject, lastMessageAt, lastMessageAuthor, lastMessagePreview } = thread
  return (
    <button
      type="button"
      className={styles.item}
      aria-current={isSelected || undefined}
      title={`Open #${number}: ${subject}`}
      onClick={onChoose}
    >
      <span className={styles.itemLine}>
        <strong className={styles.cut}>{subject}</strong>
        <span className={styles.fact}>#{number}</span>
      </span>
      <span className={styles.itemLine}>
        <span className={styles.cut}>{threadPlayerLabel(thread)}</span>
        <span className={styles.fact}>{formatMessageTime(lastMessageAt)}</span>
      </span>
      <span className={styles.preview}>
        {lastMessageAuthor === 'admin' && 'You: '}
        {lastMessagePreview}
      </span>
      {(thread.suggestedTemplateId || thread.draftReady) && (
        <span className={styles.pills}>
          {topic && <Badge>{topic}</Badge>}
          {thread.draftReady && <Badge tone="success">draft ready</Badge>}
        </span>
      )}
    </button>
  )
}
