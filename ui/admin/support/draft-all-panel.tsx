import { useQueryClient } from '@tanstack/react-query'
import type { DraftProgress } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'
import { useSingleMutation } from '../../frame/use-single-mutation'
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
  const cache = useQueryClient()
  const draft = useSingleMutation({
    mutationFn: (redraft: boolean) => supportApi.adminDraftAll(redraft),
    onSuccess: async ({ queued }) => {
      showToast(queuedText(queued), 'success')
      await Promise.all(
        [supportListsKey, draftProgressKey].map(queryKey => cache.invalidateQueries({ queryKey })),
      )
    },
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
