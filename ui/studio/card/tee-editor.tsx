import { useEffect, useRef } from 'react'
import { duplicateTeeNameText } from '../../../course/draft/card/given-twice'
import { cardDraftKey } from '../../../course/draft/changes/card-draft-keys'
import type { EditableTee, RatingField } from '../../../server/types/directory-course'
import { useDraft } from '../../draft/use-draft'
import { Button } from '../../kit/button'
import { Checkbox } from '../../kit/checkbox'
import { onFirstClick } from '../../kit/second-click'
import { discardTee } from './added-tees'
import { CardCell } from './card-cell'
import { CardGrid, CardNines } from './card-grid'
import gridStyles from './card-grid.module.css'
import { useCourseRecord } from './course-record-context'
import { notPublished, splitIntoNines } from './record-cells'
import { RecordField } from './record-field'
import { TeeColourSwatch } from './tee-colour-swatch'
import styles from './tee-editor.module.css'
import {
  comboColours,
  isComboTee,
  type ListedTee,
  playedCell,
  playsFrom,
  sharesName,
  shownTeePar,
  shownYardage,
  storedTeePar,
  type TeeCell,
  teeColour,
  teeName,
  teeTotals,
} from './tee-list'

type Props = {
  listed: ListedTee
  tees: readonly ListedTee[]
  /** Ticked under "Made up of", beside those that a hole is played from. */
  ticked: readonly string[]
  onTick(teeIds: readonly string[]): void
  /** The course is one of nine holes, and the draft has not made it longer. */
  isNine: boolean
  /** Front and back are rated apart. */
  hasBackNine: boolean
  /** It was added just now, to be named next. One that a redo brings back leaves the focus alone. */
  isBegun: boolean
  onNameFocused(): void
}

/** One set of tees: what it is called, how it is rated, and how long it plays. */
export function TeeEditor(props: Props) {
  const { listed, tees, ticked, onTick, isNine, hasBackNine, isBegun, onNameFocused } = props
  const { tee, cells, isAdded } = listed
  const { editedCells, pendingFor, setDraft } = useCourseRecord()
  const isCombo = isComboTee(editedCells, tee)
  const name = teeName(editedCells, tee)
  const playedOf = (cell: TeeCell) => (isCombo ? playedCell(editedCells, cell, tees) : cell)
  const totals = teeTotals(editedCells, cells, cells.map(playedOf))
  const members = new Set([
    ...ticked,
    ...cells.flatMap(({ row }) => (row && playsFrom(editedCells, row)) ?? []),
  ])
  const memberTees = tees.filter(other => members.has(other.tee.id)).map(other => other.tee)
  const own = (field: string) => ({ table: 'tees', rowId: tee.id, field })

  const place = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!isBegun) return
    place.current?.querySelector('input')?.focus()
    onNameFocused()
  }, [isBegun, onNameFocused])

  return (
    <section ref={place} className={styles.tee} aria-label={name || 'New tee'}>
      <header className={styles.header}>
        <RecordField
          label="Tee"
          {...own('name')}
          value={tee.name}
          className={styles.name}
          error={() => (sharesName(editedCells, tee, tees) ? duplicateTeeNameText : null)}
        />
        <div className={styles.kind} data-tour="tee-colour-kind">
          {isCombo ? (
            <span
              className={styles.swatch}
              style={{
                background: comboColours(memberTees.map(one => teeColour(editedCells, one))),
              }}
              title="A combo shows the colours of the tees it plays from"
            />
          ) : (
            <TeeColourSwatch
              colour={teeColour(editedCells, tee)}
              onPick={value => setDraft({ ...own('colorHex'), value }, tee.colorHex ?? null)}
            />
          )}
          <Checkbox
            label={`is a combo${pendingFor.has(cardDraftKey(own('isCombo'))) ? ' · not published' : ''}`}
            checked={isCombo}
            onChange={event =>
              setDraft({ ...own('isCombo'), value: event.target.checked }, tee.isCombo)
            }
          />
        </div>
        <p className={styles.totals}>
          {totals.yards.toLocaleString('en-US')} yd
          {totals.par > 0 && ` · par ${totals.par}`}
          {tee.source === 'derived' && ' · measured from the map'}
        </p>
        <RemoveTee tee={tee} isAdded={isAdded} />
      </header>

      {isCombo && (
        <MadeUpOf listed={listed} tees={tees} members={members} ticked={ticked} onTick={onTick} />
      )}

      <div className={styles.body}>
        <CardNines className={styles.holes}>
          {splitIntoNines(cells).map(nine => (
            <div key={nine[0]!.hole.number} data-tour="tee-yardages">
              <CardGrid
                cells={nine}
                holeNumber={({ hole }) => hole.number}
                rows={[
                  ...(isCombo
                    ? [
                        {
                          label: 'From',
                          title: 'The tee that each hole is played from',
                          cell: (cell: TeeCell) => <PlaysFrom cell={cell} members={memberTees} />,
                        },
                      ]
                    : []),
                  {
                    label: 'Yds',
                    title: 'Yards from this tee',
                    cell: cell => (
                      <HoleCell cell={playedOf(cell)} field="yardage" isCombo={isCombo} />
                    ),
                  },
                  {
                    label: 'Par',
                    title: "Its par from here, where that differs from the hole's",
                    cell: cell => <HoleCell cell={cell} field="par" isCombo={isCombo} />,
                  },
                ]}
              />
            </div>
          ))}
        </CardNines>
        <div className={styles.ratings} data-tour="tee-ratings">
          <Ratings tee={tee} who="men" isNine={isNine} hasBackNine={hasBackNine} />
          <Ratings tee={tee} who="women" isNine={isNine} hasBackNine={hasBackNine} />
        </div>
      </div>
    </section>
  )
}

function RemoveTee({ tee, isAdded }: { tee: EditableTee; isAdded: boolean }) {
  const draft = useDraft(({ editedCells, addedRows, drop, setAddedRows, setTeeRemoved }) => ({
    editedCells,
    addedRows,
    drop,
    setAddedRows,
    setTeeRemoved,
  }))
  return (
    <Button
      size="sm"
      variant="quiet"
      className={styles.remove}
      data-tour="tee-remove"
      disabled={!isAdded && !tee.name}
      title={
        isAdded
          ? 'Discard this tee'
          : `Take ${tee.name || 'this tee'} off this course's card, in your draft`
      }
      onClick={onFirstClick(() => {
        if (isAdded) discardTee(draft, tee.id)
        else draft.setTeeRemoved(tee.name!, true)
      })}
    >
      Remove
    </Button>
  )
}

type MadeUpOfProps = Pick<Props, 'listed' | 'tees' | 'ticked' | 'onTick'> & {
  members: ReadonlySet<string>
}

function MadeUpOf({ listed, tees, members, ticked, onTick }: MadeUpOfProps) {
  const { editedCells, setDraft } = useCourseRecord()
  const choices = tees.filter(
    ({ tee, isAdded }) =>
      tee.id !== listed.tee.id &&
      !isAdded &&
      teeName(editedCells, tee) &&
      !isComboTee(editedCells, tee),
  )
  function untick(id: string) {
    onTick(ticked.filter(other => other !== id))
    for (const { row } of listed.cells) {
      if (!row || playsFrom(editedCells, row) !== id) continue
      const cell = { table: 'hole_tees', rowId: row.id, field: 'playsFromTeeId' }
      setDraft({ ...cell, value: null }, row.playsFromTeeId ?? null)
    }
  }
  return (
    <fieldset className={styles.members}>
      <legend>Made up of</legend>
      {choices.map(({ tee }) => (
        <Checkbox
          key={tee.id}
          label={teeName(editedCells, tee)}
          checked={members.has(tee.id)}
          onChange={event => (event.target.checked ? onTick([...ticked, tee.id]) : untick(tee.id))}
        />
      ))}
    </fieldset>
  )
}

function PlaysFrom({ cell, members }: { cell: TeeCell; members: readonly EditableTee[] }) {
  const { editedCells, pendingFor, setDraft } = useCourseRecord()
  const { row, hole } = cell
  if (!row) return <None />
  const own = { table: 'hole_tees', rowId: row.id, field: 'playsFromTeeId' }
  const waiting = pendingFor.get(cardDraftKey(own))
  return (
    <select
      className={gridStyles.select}
      aria-label={`Tee of hole ${hole.number}`}
      title={waiting && notPublished(waiting.valueLabel ?? waiting.value)}
      data-pending={waiting && ''}
      value={playsFrom(editedCells, row) ?? ''}
      onChange={event =>
        setDraft({ ...own, value: event.target.value || null }, row.playsFromTeeId ?? null)
      }
    >
      <option value="">—</option>
      {members
        .filter(tee => teeName(editedCells, tee))
        .map(tee => (
          <option key={tee.id} value={tee.id}>
            {teeName(editedCells, tee)}
          </option>
        ))}
    </select>
  )
}

const None = () => <span className={gridStyles.none}>–</span>

type HoleCellProps = { cell: TeeCell; field: 'yardage' | 'par'; isCombo: boolean }

function HoleCell({ cell, field, isCombo }: HoleCellProps) {
  const { editedCells } = useCourseRecord()
  const { row, hole } = cell
  if (!row) return <None />
  if (isCombo) {
    const value = field === 'par' ? shownTeePar(editedCells, cell) : shownYardage(editedCells, row)
    return value ? String(value) : <None />
  }
  return (
    <CardCell
      table="hole_tees"
      rowId={row.id}
      field={field}
      value={field === 'par' ? storedTeePar(editedCells, cell) : row.yardage}
      label={`${field === 'par' ? 'Par' : 'Yards'}, hole ${hole.number}`}
    />
  )
}

const ratings = [
  { label: 'Rating', column: 'CourseRating' },
  { label: 'Slope', column: 'SlopeRating' },
  { label: 'Front rating', column: 'FrontRating', ofHalf: true },
  { label: 'Front slope', column: 'FrontSlope', ofHalf: true },
  { label: 'Back rating', column: 'BackRating', ofHalf: true },
  { label: 'Back slope', column: 'BackSlope', ofHalf: true },
] as const

type RatingsProps = {
  tee: EditableTee
  who: 'men' | 'women'
  isNine: boolean
  hasBackNine: boolean
}

function Ratings({ tee, who, isNine, hasBackNine }: RatingsProps) {
  return (
    <fieldset>
      <legend>{who === 'men' ? 'Men' : 'Women'}</legend>
      {ratings
        .filter(rating => hasBackNine || !('ofHalf' in rating))
        .map(({ label, column }) => {
          const field: RatingField = `${who}${column}`
          return (
            <RecordField
              key={field}
              label={isNine && !hasBackNine ? `9-hole ${label.toLowerCase()}` : label}
              table="tees"
              rowId={tee.id}
              field={field}
              numeric="positive"
              value={figureText(tee[field])}
              inUse={figureText(tee.inUse?.[field])}
            />
          )
        })}
    </fieldset>
  )
}

/** Servers also say true for a figure that they will not name, and count some out to many places. */
function figureText(value: unknown): string | null {
  if (typeof value === 'number') return String(Number(value.toFixed(2)))
  return typeof value === 'string' ? value : null
}
