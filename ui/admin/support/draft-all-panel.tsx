import type { DraftProgress } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { showToast } from '../../kit/toast'
import styles from './support.module.css'
import { draftProgressKey, supportListsKey } from './support-queries'

const queuedText = (queued: number) =>
  queued > 0
    ? `Drafting ${queued} conversation${queued === 1 ? '' : 's'}; drafts appear as they finish`
    : 'Every open conversation has a draft'

export function DraftAllPanel({ progress }: { progress: DraftProgress | undefined }) {
  const draft = useWrite({
    write: (redraft: boolean) => supportApi.adminDraftAll(redraft),
    stale: [supportListsKey, draftProgressKey],
    onSaved: (_, { queued }) => showToast(queuedText(queued), 'success'),
  })
  const { running = false, done = 0, total = 0 } = progress ?? {}
  const isBusy = draft.isPending || running

  return (
    <div className={styles.draftAll}>
      <div className={styles.tools}>
        <Button
          size="sm"
          disabled={isBusy}
          title="Draft a reply for every open conversation that doesn't have one yet; nothing is sent"
          onClick={() => draft.mutate(false)}
        >
          Draft every open conversation
        </Button>
        <Button
          size="sm"
          disabled={isBusy}
          title="Draft every open conversation again, for after you've changed the templates; nothing is sent"
          onClick={() => draft.mutate(true)}
        >
          Redraft all
        </Button>
        {total > 0 && (
          <span role="status" className={classNames(styles.fact, running && styles.running)}>
            {running ? `Drafting ${done} of ${total}…` : `Drafted ${done} of ${total}`}
          </span>
        )}
      </div>
      <p className={styles.fact}>
        New messages are drafted as they arrive; these catch up the ones before.
      </p>
    </div>
  )
}
