import { useMemo } from 'react'
import { addTo } from '../../../course/basics/add-to'
import { countNoun } from '../../../course/basics/word-forms'
import type { DraftLine } from '../../../course/draft/changes/draft-change'
import { layoutElementKey } from '../../../course/draft/changes/layout-ops'
import { elementKey } from '../../../course/draft/content/draft-lines'
import { isTakenBackAlone, withoutLines } from '../../../course/draft/undo/take-back'
import { presentValueWords } from '../../../course/draft/words/conflict-words'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import { changesOfGone } from '../changes-of-gone'
import type { CourseDraft } from '../course-draft'
import { useDraft } from '../use-draft'
import styles from './draft-dialog.module.css'

type Props = {
  /** Names what a line changes. */
  whatOf(line: DraftLine): string
  /** What the server said of the last submit has been seen to. */
  onSettled(): void
}

/** It stands above a list that may have been scrolled far down. */
const bringIntoView = (section: HTMLElement | null) => section?.scrollIntoView({ block: 'nearest' })

type Asked = CourseDraft['conflicts'][number]

/** The changes of the draft that somebody else's stand against. */
export function DraftConflicts({ whatOf, onSettled }: Props) {
  const { conflicts, resolve, submitting, mapSources, rowLabels } = useDraft(draft => ({
    conflicts: draft.conflicts,
    resolve: draft.resolve,
    submitting: draft.submitting,
    mapSources: draft.mapSources,
    rowLabels: draft.rowLabels,
  }))
  const gone = useMemo(
    () => changesOfGone({ conflicts, mapSources, rowLabels }),
    [conflicts, mapSources, rowLabels],
  )
  if (conflicts.length === 0) return null
  const textOf = ({ line, current }: Asked) => {
    const isGone = gone.has(line.change)
    const now = isGone ? 'deleted' : presentValueWords(line.change, current, rowLabels)
    return `${whatOf(line)} · now ${now}`
  }
  // One answer is enough for an element of a hole, each step of a slider, and trees that are told alike.
  const questions = new Map<string, Asked[]>()
  for (const one of conflicts) {
    addTo(questions, layoutElementKey(one.line.change) ?? textOf(one), one)
  }
  const settle = (asked: readonly Asked[], keep: 'theirs' | 'mine') => {
    for (const { line, current: from } of asked) {
      resolve(line, keep === 'mine' ? { keep, from } : { keep })
    }
    onSettled()
  }
  return (
    <section
      ref={bringIntoView}
      aria-label="Changed since your draft"
      className={styles.objections}
    >
      <h3>Changed since your draft</h3>
      <p>Somebody changed these since your draft was made. Keep theirs, or use yours over it.</p>
      <ul>
        {[...questions].map(([key, asked]) => {
          const usable = asked.find(({ line }) => !gone.has(line.change))
          const count = new Set(asked.map(({ line }) => elementKey(line))).size
          return (
            <li key={key}>
              <span>
                {textOf(usable ?? asked[0]!)}
                {count > 1 && ` (${count} of them)`}
              </span>
              <span className={styles.choices}>
                <Button
                  size="sm"
                  title="Drop your change and keep what is there now"
                  disabled={submitting}
                  onClick={onFirstClick(() => settle(asked, 'theirs'))}
                >
                  Keep theirs
                </Button>
                {usable && (
                  <Button
                    size="sm"
                    title="Put your change over theirs"
                    disabled={submitting}
                    onClick={onFirstClick(() => settle(asked, 'mine'))}
                  >
                    Use mine
                  </Button>
                )}
              </span>
            </li>
          )
        })}
      </ul>
      {gone.size > 0 && (
        <p>To use yours on what is deleted, first revert its deletion in the course's History.</p>
      )}
    </section>
  )
}

/** The changes for which the server took none of the draft. */
export function RefusedChanges({ whatOf, onSettled }: Props) {
  const { refused, mapSources, takeOut, clearRefused, submitting } = useDraft(draft => ({
    refused: draft.refused,
    mapSources: draft.mapSources,
    takeOut: draft.takeOut,
    clearRefused: draft.clearRefused,
    submitting: draft.submitting,
  }))
  if (refused.length === 0) return null
  const lines = refused.map(({ line }) => line)
  const canTakeOff = lines.every(line =>
    line.origin.part === 'map'
      ? mapSources !== null
      : line.origin.part === 'layers' || isTakenBackAlone(line),
  )
  const count = countNoun(refused.length, 'refused change')
  return (
    <section ref={bringIntoView} aria-label="Not accepted" className={styles.objections}>
      <h3>Not accepted</h3>
      <p>
        These weren't accepted, so nothing was submitted. Take them off and submit the rest, or fix
        them and submit again.
      </p>
      <ul>
        {refused.map(({ index, reason, line }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: one entry may stand for several lines
          <li key={`${index}:${place}`}>
            {whatOf(line)}: {reason}
          </li>
        ))}
      </ul>
      {canTakeOff && (
        <Button
          size="sm"
          title="Take these changes off your draft, keeping every other change to submit"
          disabled={submitting}
          onClick={() => {
            takeOut(content => withoutLines(content, lines, mapSources))
            clearRefused()
            onSettled()
          }}
        >
          Take off {count}
        </Button>
      )}
    </section>
  )
}
