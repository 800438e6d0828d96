import { useNavigate, useParams } from 'react-router'
import type { GuideStep } from '../../../course/draft/steps/studio-steps'
import { DraftButton } from '../../draft/dialogs/draft-button'
import { changeCount } from '../../draft/dialogs/studio-context'
import { HistoryButton } from '../../draft/history/history-button'
import { useDraft } from '../../draft/use-draft'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { Button } from '../../kit/button'
import { DeleteBuildButton } from '../../ue5/course/delete-build-button'
import { guideAddress } from '../guide-address'
import type { CourseMapEditor } from '../map/course-map-editor'
import type { GameLinkProps } from './game-link'
import { GuideGameLink } from './guide-game-link'
import styles from './step-frame.module.css'
import { StudioStepHeader } from './step-header'
import { useStudioContext } from './use-studio-context'
import { useUndoAtStep } from './use-undo-at-step'
import { useUndoRedoKeys } from './use-undo-redo-keys'

type Props = {
  title: string
  /** Of a course that its player built and published from the editor project. */
  projectId?: string
  stepId: string
  steps: readonly GuideStep[]
  map: CourseMapEditor
  /** The map has its own undo buttons and keys. */
  mapIsShown: boolean
  onPreviewLookChange: GameLinkProps['onPreviewLookChange']
}

export function GuideHeader({
  title,
  projectId,
  stepId,
  steps,
  map,
  mapIsShown,
  onPreviewLookChange,
}: Props) {
  const { directoryId = '' } = useParams()
  const navigate = useNavigate()
  const { wouldLose, confirmLeave } = useUnsavedGuard()
  /** An export that runs goes on without its page. */
  const exit = async () => {
    const to = '/app/play'
    if (!wouldLose(to) || (await confirmLeave())) await navigate(to)
  }
  const studio = useStudioContext(directoryId, stepId, steps, map)
  const count = useDraft(draft => changeCount(draft, studio))
  const { canUndo, canRedo, undo, redo, undoes } = useUndoAtStep(stepId)
  useUndoRedoKeys(!mapIsShown, undo, redo)
  const undoTip =
    stepId === 'terrain'
      ? 'Take back your last change to the footprint or its surroundings'
      : `Take back your last change${undoes === 'map' && map.undoWhat ? `: ${map.undoWhat}` : ''}`
  const draft = count === null ? 'Opening your draft…' : draftStatus(count)
  return (
    <StudioStepHeader
      kind="Greenloft"
      title={title}
      status={
        <span className={styles.draft} title={draft}>
          {draft}
        </span>
      }
      actions={
        <>
          {!mapIsShown && stepId !== 'layout' && (
            <>
              <Button size="sm" title={undoTip} disabled={!canUndo} onClick={undo}>
                Undo
              </Button>
              <Button
                size="sm"
                title="Put back the change you took back"
                disabled={!canRedo}
                onClick={redo}
              >
                Redo
              </Button>
            </>
          )}
          <GuideGameLink
            directoryId={directoryId}
            course={map}
            onPreviewLookChange={onPreviewLookChange}
          />
          {projectId && <DeleteBuildButton projectId={projectId} title={title} />}
          <HistoryButton courseId={directoryId} studio={studio} />
          <DraftButton
            onLeave={exit}
            onMergedInto={id => void navigate(guideAddress(id, stepId), { replace: true })}
            studio={studio}
          />
        </>
      }
    />
  )
}

function draftStatus(count: number): string {
  if (count === 0) return 'No changes yet'
  return count === 1
    ? 'Your draft: 1 change, kept until you submit it'
    : `Your draft: ${count} changes, kept until you submit them`
}
