import type { RecordStatus } from '../../../server/types/rounds'
import { Notice } from '../../kit/notice'
import { formatToPar } from '../shared/figures'
import shared from '../shared/player.module.css'

const courseRecordReasonTexts = new Map([
  ['settings_mismatch', "the match settings didn't match the preset"],
  ['wrong_tee', "it wasn't played from the preset's tee"],
  ['incomplete_holes', 'not every hole was completed'],
  ['partial_hole_selection', "only some of the course's holes were selected"],
  ['mulligan_used', 'a mulligan was taken'],
  ['mock_shot', 'it contains a hand-authored mock shot'],
  ['no_shots', 'no shots were recorded for it'],
  ['unknown_preset', 'its settings preset is no longer in the catalog'],
  ['course_unknown', 'its course could not be resolved'],
  ['course_hole_data_missing', 'the course has no hole data to score against'],
  ['conceded_hole', 'a hole was conceded rather than played out'],
])

/** The player never meant such a round for the board. */
const silentRecordReasons = ['no_preset', 'preset_not_ranked', 'practice_round', 'not_completed']

export function CourseRecordNotice({ status }: { status: RecordStatus | undefined }) {
  if (!status) return null
  const { eligible, reason, detail, strokes, toPar, isCourseRecord, rank } = status.evaluation
  if (!eligible) {
    if (!reason || silentRecordReasons.includes(reason)) return null
    const text = courseRecordReasonTexts.get(reason) ?? "it did not meet the preset's requirements"
    return (
      <Notice tone="warning">
        <p>
          {`This round did not qualify for the course records board — ${text}.`}
          {detail && <span className={shared.muted}> ({detail})</span>}
        </p>
      </Notice>
    )
  }
  const title = isCourseRecord
    ? 'Course record'
    : status.isCurrentBest
      ? 'Your course best'
      : 'Qualifying round'
  return (
    <Notice tone="success">
      <p className={shared.facts}>
        <strong>{title}</strong>
        {typeof strokes === 'number' && typeof toPar === 'number' && (
          <span>{`${strokes} (${formatToPar(toPar)})`}</span>
        )}
        {typeof rank === 'number' && <span>{`#${rank} on the board`}</span>}
      </p>
    </Notice>
  )
}
