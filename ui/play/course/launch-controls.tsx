import type { ReactNode } from 'react'
import { Link } from 'react-router'
import type { UserCourse } from '../../../server/types/directory'
import { Button } from '../../kit/button'
import { Spinner } from '../../kit/loading'
import { onFirstClick } from '../../kit/second-click'
import type { CoursePick } from '../directory/course-pick'
import styles from './course-detail.module.css'
import type { GenerationRun } from './generation-run'
import type { LaunchGame } from './use-generation-run'

type LaunchControlsProps = {
  place: CoursePick
  run: GenerationRun
  start: (zip: boolean) => void
  cancel: () => void
  isReady: boolean
  /** The player's build that was picked in the listing, once it is found. */
  build: UserCourse | undefined
  onLaunch: LaunchGame
  /** Why the game cannot start now. */
  launchBlocked: string | null
  isAdmin: boolean
}

export function LaunchControls(props: LaunchControlsProps) {
  const { place, run, start, isReady, build, launchBlocked, isAdmin } = props
  const blocked = launchBlocked ?? (build && !build.isPlayable ? unpublished : null)
  const isBusy = run.phase === 'running' || (run.phase === 'done' && run.launch === 'asked')
  return (
    <div className={styles.launch}>
      <div className={styles.buttons}>
        <LaunchControl {...props} />
        {!place.versionId && <EditLinks place={place} isBusy={isBusy} />}
        {!place.versionId && isAdmin && (
          <Button
            disabled={!isReady || isBusy}
            title={
              isBusy
                ? waitForBuild
                : "Admin: get this course's package from the server, built as Play's is, and stage its import.zip under the game's Saved dir instead of launching the game"
            }
            onClick={() => start(true)}
          >
            Zip
          </Button>
        )}
      </div>
      {blocked && !isBusy && <p className={styles.blocked}>{blocked}</p>}
    </div>
  )
}

const waitForBuild = 'Wait for the build to finish'
const unpublished = 'This version has no published build yet'

function LaunchControl(props: LaunchControlsProps) {
  const { place, run, start, cancel, isReady, build, onLaunch, launchBlocked } = props
  const play = (text: string, title: string, isEnabled: boolean, onClick: () => void) => (
    <Button
      key="play"
      variant="primary"
      disabled={!isEnabled || launchBlocked !== null}
      title={launchBlocked ?? title}
      onClick={onFirstClick(onClick)}
    >
      {text}
    </Button>
  )
  if (run.phase === 'running') {
    return (
      <Button disabled={run.isCancelling} onClick={onFirstClick(cancel)}>
        {run.isCancelling ? 'Cancelling…' : 'Cancel'}
      </Button>
    )
  }
  if (run.phase === 'done' && run.launch) {
    return run.launch === 'asked' ? (
      <span className={styles.launching}>
        <Spinner /> Launching the game…
      </span>
    ) : (
      play('Play again', 'Build this course again and start the game on it', true, () =>
        start(false),
      )
    )
  }
  if (run.phase === 'failed') {
    return play('Try again', 'Try building this course again', true, () => start(run.zip))
  }
  if (place.versionId) {
    return (
      build &&
      play(
        'Play',
        build.isPlayable ? 'Start the game on this build' : unpublished,
        build.isPlayable,
        () => onLaunch({ courseId: build.id }),
      )
    )
  }
  return play('Play', 'Build this course and start the game on it', isReady, () => start(false))
}

function EditLinks({ place, isBusy }: { place: CoursePick; isBusy: boolean }) {
  const { eighteen, directoryId } = place
  if (eighteen) {
    return [eighteen.front, eighteen.back].map(({ courseId, name }) => (
      <EditLink
        key={courseId}
        {...{ courseId, isBusy }}
        title={`Open the ${name} nine in Greenloft: its card, its ground, every shape, the hole layout`}
      >
        Edit {name}
      </EditLink>
    ))
  }
  if (!directoryId) return null
  return (
    <EditLink
      courseId={directoryId}
      isBusy={isBusy}
      title="Open this course in Greenloft: its card, its ground, every shape, the hole layout"
    >
      Edit
    </EditLink>
  )
}

type EditLinkProps = { courseId: string; title: string; isBusy: boolean; children: ReactNode }

function EditLink({ courseId, title, isBusy, children }: EditLinkProps) {
  if (isBusy) {
    return (
      <Button disabled title={waitForBuild}>
        {children}
      </Button>
    )
  }
  return (
    <Button asChild title={title}>
      <Link
        to={`/app/play/courses/${courseId}/guide`}
        onPointerEnter={fetchStudio}
        onFocus={fetchStudio}
      >
        {children}
      </Link>
    </Button>
  )
}

/** Whoever is about to open the studio need not wait for its code. */
function fetchStudio() {
  for (const code of [
    import('../../studio/guide-route-switch'),
    import('../../studio/guide/course-guide-page'),
    import('../../studio/map/map-step-page'),
  ]) {
    // The page itself tells of a failure.
    code.catch(() => {})
  }
}
