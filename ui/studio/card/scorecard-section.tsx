import { useState } from 'react'
import { backNineAddedField, isBackNineAdded } from '../../../course/draft/changes/card-draft-keys'
import type { EditableCard, EditableHole } from '../../../server/types/directory-course'
import { useDraft } from '../../draft/use-draft'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { CardCell } from './card-cell'
import { CardGrid, CardNines } from './card-grid'
import { useCourseRecord } from './course-record-context'
import { NineConversionNote } from './nine-conversion-note'
import styles from './record.module.css'
import { backNineKeys, isNineHoleCard, sharedIndexes, splitIntoNines } from './record-cells'

const rows = [
  { field: 'par', label: 'Par', title: "The hole's par" },
  { field: 'handicap', label: 'HCP', title: 'Stroke index: 1 for the hardest hole' },
  { field: 'parWomen', label: 'Par (W)', title: "The hole's par for women, where it differs" },
  { field: 'handicapWomen', label: 'HCP (W)', title: 'Stroke index for women' },
] as const

type Props = { card: EditableCard; holes: readonly EditableHole[]; isNew: boolean }

/** Par and stroke index of every hole. */
export function ScorecardSection({ card, holes, isNew }: Props) {
  return (
    <>
      <CardNines className={styles.nines}>
        {splitIntoNines(holes).map(nine => (
          <div key={nine[0]!.number} data-tour="scorecard-holes">
            <CardGrid
              cells={nine}
              holeNumber={({ number }) => number}
              rows={rows.map(({ field, label, title }) => ({
                label,
                title,
                cell: hole => (
                  <CardCell
                    table="holes"
                    rowId={hole.id}
                    field={field}
                    value={hole[field]}
                    label={`${label}, hole ${hole.number}`}
                  />
                ),
              }))}
            />
          </div>
        ))}
      </CardNines>
      <SharedIndexes holes={holes} />
      {!isNew && isNineHoleCard(card) && <NineToEighteen card={card} />}
    </>
  )
}

/** Two nines may well be counted apart; but pars that were typed in the wrong row show at once. */
function SharedIndexes({ holes }: Pick<Props, 'holes'>) {
  const { editedCells } = useCourseRecord()
  const texts = sharedIndexes(editedCells, holes)
  return texts.length > 0 && <p className={styles.pending}>{texts.join(' ')}</p>
}

function NineToEighteen({ card }: { card: EditableCard }) {
  const { editedCells, setDraft } = useCourseRecord()
  const drop = useDraft(draft => draft.drop)
  const [isAsking, setAsking] = useState(false)
  const add = () => setDraft({ ...backNineAddedField, value: true }, null)
  if (isBackNineAdded(editedCells)) {
    return (
      <Button
        size="sm"
        title="Keep this course nine holes: holes 10–18 come off the card, with anything typed on them"
        onClick={() => drop(...backNineKeys(editedCells))}
      >
        Keep it nine holes
      </Button>
    )
  }
  const { isNine, name } = card.course
  return (
    <>
      <Button
        size="sm"
        title={
          isNine
            ? "Make this nine an 18 of its own: holes 10–18 to fill in. It says first that it then leaves the club's nines, so it can't be paired into new 18s"
            : 'This course has 18 holes, not 9: add holes 10–18 to its card to fill in'
        }
        onClick={() => (isNine ? setAsking(true) : add())}
      >
        Add holes 10–18
      </Button>
      <ConfirmDialog
        open={isAsking}
        destructive
        title={`Make ${name} an 18 of its own?`}
        confirmLabel="Make it an 18"
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          add()
        }}
      >
        <NineConversionNote card={card} />
      </ConfirmDialog>
    </>
  )
}
