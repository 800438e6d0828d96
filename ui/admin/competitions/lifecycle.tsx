/** Events and challenges go from draft to published to final by the same buttons. */
import type { QueryKey } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import type { EventStatus } from '../../../server/types/tournaments'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { showToast } from '../../kit/toast'
import admin from '../shared/admin.module.css'
import styles from './competitions.module.css'
import { isGraceOver } from './weeks'

type Options = {
  of: readonly [kind: 'Event' | 'Challenge', id: string]
  status: EventStatus
  closesAt: string | null
  stale: readonly QueryKey[]
  /** What the server has of it by now. */
  readStatus: () => Promise<EventStatus>
  publish: () => Promise<unknown>
  remove: () => Promise<unknown>
  finalize: (again: boolean) => Promise<unknown>
}

export function useLifecycle(options: Options) {
  const { status, closesAt, stale } = options
  const [openedAt] = useState(() => Date.now())
  /** Players may have entered what a colleague has published since the page was read. */
  const ifStillDraft = (act: () => Promise<unknown>) => async () => {
    if ((await options.readStatus()) !== 'draft') {
      throw new Error('A colleague has published it meanwhile.')
    }
    return act()
  }
  const step = (done: string) => ({
    mutationKey: [...options.of, done],
    toast: [options.of[0], done] as const,
    stale,
  })
  return {
    status,
    isTooEarly: status === 'published' && !isGraceOver(closesAt ?? '', openedAt),
    publish: useWrite({ write: ifStillDraft(options.publish), ...step('published') }),
    remove: useWrite({ write: ifStillDraft(options.remove), stale }),
    finalize: useWrite({
      write: () => options.finalize(status === 'final'),
      ...step('finalized'),
      // A second time changes nothing that the page shows.
      onFresh: () => showToast(`${options.of[0]} finalized`, 'success', { onlyOnce: true }),
    }),
  }
}

type Props = {
  of: ReturnType<typeof useLifecycle>
  summary: ReactNode
  /** Why "Finalize" has to wait. */
  tooEarly: string
  /** What never closes is never final. */
  isEndless?: boolean
  /** A button before the others. */
  children?: ReactNode
}

export function LifecycleHead({ of: life, summary, tooEarly, isEndless, children }: Props) {
  const { status, isTooEarly, publish, remove, finalize } = life
  return (
    <>
      <div className={styles.panelHead}>
        <span>{summary}</span>
        <div className={admin.buttons}>
          {children}
          {status === 'draft' && (
            <>
              <Button
                size="sm"
                variant="primary"
                disabled={publish.isPending}
                onClick={() => publish.mutate()}
              >
                {publish.isPending ? 'Publishing…' : 'Publish'}
              </Button>
              <Button
                size="sm"
                variant="danger"
                disabled={remove.isPending}
                onClick={() => remove.mutate()}
              >
                Delete
              </Button>
            </>
          )}
          {status !== 'draft' && !isEndless && (
            <Button
              size="sm"
              disabled={finalize.isPending || isTooEarly}
              title={isTooEarly ? tooEarly : undefined}
              onClick={() => finalize.mutate()}
            >
              {status === 'final' ? 'Re-finalize' : 'Finalize'}
            </Button>
          )}
        </div>
      </div>
      {publish.isPending && (
        <p role="status" className={admin.muted}>
          Publishing asks for the course's runtime package; if it isn't built yet, publishing fails
          and the build starts. Try again once it's ready.
        </p>
      )}
    </>
  )
}
