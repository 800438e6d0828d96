import type { ReactNode } from 'react'
import { useDraft } from '../../draft/use-draft'
import { StepLoading } from '../../kit/busy-note'
import { ErrorState } from '../../kit/error-state'

/** A draft that is still loading would lose what is changed on a step. */
export function StepWithDraft({ children }: { children: ReactNode }) {
  const { loaded, saveError, retrySave } = useDraft(draft => ({
    loaded: draft.loaded,
    saveError: draft.saveError,
    retrySave: draft.retrySave,
  }))
  if (loaded) return children
  if (!saveError) return <StepLoading what="Opening your draft…" />
  return (
    <ErrorState title="Your draft of this course can't be opened" onRetry={retrySave}>
      {saveError}
    </ErrorState>
  )
}
