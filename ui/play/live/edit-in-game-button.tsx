import { Button } from '../../kit/button'
import styles from './edit-in-game-button.module.css'
import { GameOpeningDialog } from './game-opening-dialog'
import type { LinkState } from './link-state'
import { errorSentence, gameAppliedText, shortError } from './opening-progress'

type Props = {
  link: LinkState
  /** The draft is built, and can be shown. */
  isReady: boolean
  /** Why some of the game's edits could not go into the draft. */
  refusal: string | null
  open(): void
  cancel(): void
  dismiss(): void
}

export function EditInGameButton({ link, isReady, refusal, open, cancel, dismiss }: Props) {
  const { standing, opening, progress, step, error } = link
  return (
    <>
      {standing ? (
        <GameOpen
          text={
            error
              ? `A change didn't reach the game: ${error}`
              : (refusal ?? gameAppliedText(link.applied))
          }
          isWarning={Boolean(error || refusal || link.applied?.state === 'refused')}
        />
      ) : opening ? (
        <Opening text={progress ? null : step || 'Opening in game…'} />
      ) : (
        <Button size="sm" disabled={!isReady} title={closedTitle(link, isReady)} onClick={open}>
          <span className={styles.label}>
            {error ? `Couldn't open: ${shortError(error)}, tap to retry` : 'Edit in game'}
          </span>
        </Button>
      )}
      {progress && !standing && (
        <GameOpeningDialog progress={progress} cancel={cancel} retry={open} close={dismiss} />
      )}
    </>
  )
}

function GameOpen({ text, isWarning }: { text: string | null; isWarning: boolean }) {
  const title =
    'This course is open in the game: your changes show there as you make them' +
    (text ? `. ${text}` : '')
  return (
    <span className={styles.open}>
      {text && (
        <span
          role="status"
          className={styles.applied}
          data-warning={isWarning || undefined}
          title={text}
        >
          {text}
        </span>
      )}
      <Button size="sm" disabled className={styles.badge} title={title}>
        Game open
      </Button>
    </span>
  )
}

function Opening({ text }: { text: string | null }) {
  const title = text
    ? `Opening this course in the game: ${text}`
    : 'Opening this course in the game: its steps are in the dialog'
  return (
    <Button size="sm" disabled title={title}>
      {text ?? 'Opening…'}
    </Button>
  )
}

function closedTitle({ error, errorDetail }: LinkState, isReady: boolean): string {
  if (!isReady) return 'Getting your draft ready to show in the game'
  return error
    ? `Couldn't open this course in the game: ${errorSentence(errorDetail || error)}. Tap to try again`
    : "Open this course in the game's editor: edit it there, and see your Greenloft changes as you make them"
}
