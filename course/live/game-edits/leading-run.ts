/**
 * Finds how many of the game's edits can be taken at once. All are worked out from the same draft, so a run
 * ends before an edit of something that an earlier one has touched.
 */
import type { Point } from '../../geometry/point'
import { type GameEdit, gameAreaId, gamePlace, textOf } from './game-edit'

export const isUndoEdit = ({ kind }: GameEdit) => kind === 'undo'

/** `isReady` answers false for an edit that has to wait until more of the course is read. */
export function leadingEditRun(
  edits: readonly GameEdit[],
  isReady: (edit: GameEdit) => boolean,
): GameEdit[] {
  const [first] = edits
  if (!first) return []
  if (isUndoEdit(first)) return headOf(edits, isUndoEdit)
  const touched = touchedThings()
  let groundSettings = 0
  return headOf(edits, edit => {
    if (isUndoEdit(edit) || !isReady(edit)) return false
    if (edit.kind === 'groundSetting' && ++groundSettings > 1) return false
    return touched.touch(edit)
  })
}

function headOf(edits: readonly GameEdit[], belongs: (edit: GameEdit) => boolean): GameEdit[] {
  const end = edits.findIndex(edit => !belongs(edit))
  return edits.slice(0, end < 0 ? undefined : end)
}

/** Centimetres within which a tree or rock is the one that an earlier edit put there. */
const samePlaceCm = 150

function touchedThings() {
  const names = new Set<string>()
  const places: Point[] = []
  return {
    /** Answers false for a thing that was touched before. */
    touch(edit: GameEdit): boolean {
      const own = namesOf(edit)
      const from = plantPlace(edit, 'fromWorldLocation') ?? plantPlace(edit, 'worldLocation')
      const isPlacedBefore =
        from && edit.kind !== 'add' && places.some(place => distance(place, from) <= samePlaceCm)
      if (isPlacedBefore || own.some(name => names.has(name))) return false
      for (const name of own) names.add(name)
      const to = plantPlace(edit, 'worldLocation')
      if (to && edit.kind !== 'remove') places.push(to)
      return true
    },
  }
}

const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1])

const isPlant = ({ kind }: GameEdit) => kind === 'add' || kind === 'move' || kind === 'remove'

const plantPlace = (edit: GameEdit, field: string) =>
  isPlant(edit) ? gamePlace(edit[field]) : null

/** A building may be named in several ways. */
function namesOf(edit: GameEdit): string[] {
  const named = (kind: string, ...fields: string[]) =>
    fields.flatMap(field => {
      const id = textOf(edit[field])
      return id ? [`${kind} ${field} ${id.toLowerCase()}`] : []
    })
  if (isPlant(edit)) return named('plant', 'sourceId')
  switch (edit.kind) {
    case 'placement':
      return named('placement', 'key')
    case 'building':
    case 'houseModel':
      return named('building', 'buildingRow', 'osmRef', 'key')
    case 'landmark':
      return named('landmark', 'landmarkRow', 'osmRef')
    case 'treeArea':
    case 'treeAreaRemove': {
      const id = textOf(edit.areaId) ?? textOf(edit.ref)
      return id ? [`area ${gameAreaId(id).toLowerCase()}`] : []
    }
    default:
      return []
  }
}
