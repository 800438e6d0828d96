import { useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import type { ClubMergePicks, MergePicks } from '../../../server/types/directory-merges'
import { mergeLetter } from '../../courses/listing-texts'
import { MergeLetter } from '../../courses/merge-choice-group'
import { ClubMergePicker, ListingMergePicker } from '../../courses/merge-pickers'
import { Button } from '../../kit/button'
import { FormInput } from '../../kit/form-input'
import reading from '../../kit/hidden.module.css'
import type { MergeKind, MergeMode, Tick } from './merge-mode'
import styles from './merge-tray.module.css'

export type MergeRequest =
  | { kind: 'course'; ids: string[]; note: string; picks: MergePicks }
  | { kind: 'club'; ids: string[]; note: string; picks: ClubMergePicks }

type Props = {
  mode: MergeMode
  isMerging: boolean
  /** Why the last merge failed. */
  error: string | null
  onKind: (kind: MergeKind) => void
  onTick: (tick: Tick) => void
  onNote: (note: string) => void
  onMerge: (request: MergeRequest) => void
  onCancel: () => void
}

const longestNote = 400

const words = {
  course: {
    tab: 'Courses',
    tabTitle:
      "Merge listings of one course: tick each listing of it, a club's courses each on their own",
    thing: 'listing',
    help: 'Tick every listing of the same course below. Search again to find one spelled differently: your ticks stay.',
    merge: 'Merge into one course',
    mergeTitle:
      "Merge these listings into one course now; each merge can be undone from the course's history",
  },
  club: {
    tab: 'Clubs',
    tabTitle:
      'Merge listings of one club: tick each listing of it; every course of the others moves onto the club that stays',
    thing: 'club',
    help: 'Tick every listing of the same club below. Their courses all move onto the club that stays; two listings of one course are merged after, as Courses. Search again to find one spelled differently: your ticks stay.',
    merge: 'Merge into one club',
    mergeTitle:
      "Merge these clubs into one now: every course of the others moves onto the club that stays; it can be undone from any moved course's history",
  },
} as const satisfies Record<MergeKind, object>

function tickCount({ kind, ticks }: MergeMode): string {
  const { thing } = words[kind]
  if (ticks.length === 0) return `No ${thing}s ticked yet`
  if (ticks.length === 1) return `1 ${thing} ticked: tick at least one more`
  return `${countNoun(ticks.length, thing)} ticked as one ${kind}`
}

/** The tray opens below the filters, where a small window ends. */
const comeIntoView = (tray: HTMLElement | null) => tray?.scrollIntoView({ block: 'center' })

export function MergeTray(props: Props) {
  const { mode, isMerging, error, onKind, onTick, onNote, onMerge, onCancel } = props
  const { kind, ticks, note } = mode
  const [coursePicks, setCoursePicks] = useState<MergePicks | null>(null)
  const [clubPicks, setClubPicks] = useState<ClubMergePicks | null>(null)
  const ids = ticks.map(({ id }) => id)
  const hasPicks = (kind === 'course' ? coursePicks : clubPicks) !== null
  const merge = () => {
    if (kind === 'course') onMerge({ kind, ids, note, picks: coursePicks! })
    else onMerge({ kind, ids, note, picks: clubPicks! })
  }
  return (
    <section ref={comeIntoView} className={styles.tray} aria-label="Merge duplicates">
      <div className={styles.top}>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend */}
        <div role="group" aria-label="What is listed more than once" className={styles.kinds}>
          {(['course', 'club'] as const).map(one => (
            <button
              key={one}
              type="button"
              aria-pressed={one === kind}
              disabled={isMerging}
              title={
                words[one].tabTitle +
                (one !== kind && ticks.length > 0 ? '. Your ticks are cleared' : '')
              }
              onClick={() => one !== kind && onKind(one)}
            >
              {words[one].tab}
            </button>
          ))}
        </div>
        <strong role="status">{tickCount(mode)}</strong>
      </div>
      <p className={styles.help}>{words[kind].help}</p>
      {ticks.length > 0 && (
        <ul className={styles.chips}>
          {ticks.map(tick => (
            <li key={tick.id}>
              <button
                type="button"
                className={styles.chip}
                disabled={isMerging}
                title={`Take ${tick.name} out of this merge`}
                onClick={() => onTick(tick)}
              >
                <span aria-hidden="true">
                  <MergeLetter letter={mergeLetter(ids, tick.id)} />
                </span>
                <span>
                  <span className={reading.hidden}>Untick </span>
                  {tick.name}
                </span>
                {tick.location && <small aria-hidden="true">{tick.location}</small>}
                <span aria-hidden="true">✕</span>
              </button>
            </li>
          ))}
        </ul>
      )}
      <div className={styles.choices}>
        {kind === 'course' ? (
          <ListingMergePicker courseIds={ids} onChange={setCoursePicks} />
        ) : (
          <ClubMergePicker clubIds={ids} onChange={setClubPicks} />
        )}
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      <div className={styles.end}>
        <FormInput
          value={note}
          maxLength={longestNote}
          aria-label={`What makes them one ${kind} (shown in its history)`}
          placeholder="Anything worth knowing? Which name is right… (optional)"
          onChange={event => onNote(event.target.value)}
        />
        <Button
          variant="primary"
          disabled={ticks.length < 2 || !hasPicks || isMerging}
          title={words[kind].mergeTitle}
          onClick={merge}
        >
          {isMerging ? 'Merging…' : words[kind].merge}
        </Button>
        <Button disabled={isMerging} title="Stop selecting; nothing is merged" onClick={onCancel}>
          Cancel
        </Button>
      </div>
    </section>
  )
}
