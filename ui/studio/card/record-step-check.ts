import { isNewClubUnnamed } from '../../../course/draft/card/card-changes'
import type { CardDrafts } from '../../../course/draft/card/card-rows'
import type { EditableCard, EditableHole } from '../../../server/types/directory-course'
import { draftValue, isFilled } from './record-cells'
import { holePar, isComboTee, type ListedTee, shownYardage, teeName } from './tee-list'

export type RecordSection = 'club' | 'scorecard' | 'teeCard'

const holeFigures = ['handicap', 'parWomen', 'handicapWomen'] as const

const holeFigure = (
  editedCells: CardDrafts,
  hole: EditableHole,
  field: (typeof holeFigures)[number],
) => draftValue(editedCells, { table: 'holes', rowId: hole.id, field }, hole[field])

type Record = {
  card: EditableCard
  editedCells: CardDrafts
  holes: readonly EditableHole[]
  tees: readonly ListedTee[]
  isPractice: boolean
}

/** The first thing that a step of the record still lacks. */
export function recordStepCheck(section: RecordSection | undefined, record: Record): string | null {
  const { card, editedCells, holes, tees, isPractice } = record
  if (section === 'club') {
    const { id, name } = card.course
    const shown = draftValue(editedCells, { table: 'courses', rowId: id, field: 'name' }, name)
    const kind = isPractice ? 'practice facility' : 'course'
    if (!String(shown ?? '').trim()) return `Give the ${kind} its name.`
    return isNewClubUnnamed(editedCells) ? 'Give the new club its name.' : null
  }
  if (isPractice || !section) return null

  const hasPar = (hole: EditableHole) => isFilled(holePar(editedCells, hole))
  const last = holes.findLast(hasPar)
  if (!last) return 'Give hole 1 its par.'
  if (section === 'scorecard') {
    // A hole with any other figure is one of the course's, too.
    const isGiven = (hole: EditableHole) =>
      hasPar(hole) || holeFigures.some(field => isFilled(holeFigure(editedCells, hole, field)))
    const end = holes.findLast(isGiven)!.number
    const open = holes.find(hole => hole.number <= end && !hasPar(hole))
    return open ? `Hole ${open.number} needs its par.` : null
  }

  const named = tees.filter(({ tee }) => teeName(editedCells, tee))
  if (named.length === 0) return 'Add a tee and give it a name.'
  for (const { tee, cells } of named) {
    if (isComboTee(editedCells, tee)) continue
    const open = cells.find(
      ({ hole, row }) => hasPar(hole) && !(Number(row && shownYardage(editedCells, row)) > 0),
    )
    if (open) return `${teeName(editedCells, tee)} has no yardage on hole ${open.hole.number}.`
  }
  return null
}
