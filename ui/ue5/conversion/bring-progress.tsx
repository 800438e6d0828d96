/*
 * Draws a run as an ordered list of steps, with words and a bar under the current one and a clock
 * below the list. The step of the phase becomes an index, and each list item compares its own
 * place with it, so no state is kept here. An export phase takes its words and share from the
 * export helpers; other phases go through phaseText.
 */
import reading from '../../kit/hidden.module.css'
import { Progress } from '../../kit/progress'
import { useNow } from '../../kit/use-now'
import type { BringPhase } from './bring-assets'
import styles from './bring-ue5-assets-panel.module.css'
import { bringStepIndex, bringSteps, formatElapsed } from './bring-words'
import { exportShare, exportWords } from './export-progress'
import type { RunPhase } from './use-bring-assets'

/** Where bringing the meshes over is. */
export function BringProgress({ phase, startedAt }: { phase: RunPhase; startedAt: number }) {
  const current = bringStepIndex(phase.step)
  const { words, share } =
    phase.step === 'export'
      ? { words: exportWords(phase.progress), share: exportShare(phase.progress) }
      : phaseText(phase)
  return (
    <section aria-label="Bringing your UE5 assets" className={styles.progress}>
      <ol className={styles.steps} aria-live="polite">
        {bringSteps.map(({ id, label }, index) => {
          // At 'upload' the current index is 1: exporting reads as done, converting as under way
          // and placing as waiting. At 'done' it is 3, past the last item, so the whole list is
          // ticked and no bar is drawn.
          const state = index < current ? 'done' : index === current ? 'under way' : 'waiting'
          return (
            <li key={id} data-state={state}>
              <span className={styles.mark} aria-hidden="true">
                {state === 'done' ? '✓' : index + 1}
              </span>
              <div className={styles.step}>
                <span>
                  {label}
                  <span className={reading.hidden}>{` ${state}`}</span>
                </span>
                {index === current && (
                  <>
                    <small>{words}</small>
                    <Progress
                      thin
                      label={label}
                      percent={share === null ? null : Math.round(share * 100)}
                    />
                  </>
                )}
              </div>
            </li>
          )
        })}
      </ol>
      <Elapsed since={startedAt} />
    </section>
  )
}

function phaseText({ step, done, total, what }: BringPhase) {
  const of = `(${done} of ${total})`
  if (step === 'done') return { words: 'Done', share: 1 }
  if (step === 'place') return { words: `Placing them on the course ${of}`, share: done / total }
  const isUpload = step === 'upload'
  // The share takes done as the number of the mesh in hand, so done - 1 are behind it, and an
  // upload adds half a mesh. Mesh 2 of 4 gives 0.25 while converting and 0.375 while uploading.
  return {
    words: `${isUpload ? 'Uploading' : 'Converting'} ${what || 'a mesh'} ${of}`,
    share: (done - 1 + (isUpload ? 0.5 : 0)) / total,
  }
}

/**
 * The clock is read in here, so a re-render that useNow causes stays within this paragraph and
 * leaves the list alone.
 */
const Elapsed = ({ since }: { since: number }) => (
  <p className={styles.time}>{`Running for ${formatElapsed(useNow() - since)}`}</p>
)
