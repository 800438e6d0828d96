import { parseJson } from '../../../course/catalogs/json-value'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { keptText } from '../../frame/kept-text'

export type NamedShape = Pick<LayoutFeature, 'id' | 'name'>
type Names = { courseId: string; shapes: readonly NamedShape[] }

/** The game has one course open. */
const key = 'teskgolf.namesInGame'

let known: Names | null = null
let kept: Names | null = null

/**
 * What the game calls the shapes of a course: their names in the stored course when it was loaded. A
 * submit numbers them anew, and the game would take one bunker for the next.
 */
export function namesInGame(
  courseId: string,
  stored: { features: readonly NamedShape[] },
): readonly NamedShape[] {
  if (known?.courseId !== courseId) {
    known = readKept(courseId) ?? {
      courseId,
      shapes: stored.features.map(({ id, name }) => ({ id, name })),
    }
  }
  return known.shapes
}

function readKept(courseId: string): Names | null {
  const names = parseJson(keptText(key)) as Names | null
  kept = names?.courseId === courseId ? names : null
  return kept
}

/** While the game has the course open: it goes on when this page is left or loaded again. */
export function keepNamesInGame(courseId: string, stored: { features: readonly NamedShape[] }) {
  namesInGame(courseId, stored)
  if (known === kept) return
  kept = known
  try {
    localStorage.setItem(key, JSON.stringify(known))
  } catch (error) {
    console.warn(`The game's names of the shapes of course ${courseId} are not kept:`, error)
  }
}

/** The game was opened by an earlier page, or by another window. */
export function recallNamesInGame() {
  known = null
}

/** When the game loads the course anew, or closes. */
export function forgetNamesInGame() {
  known = null
  kept = null
  try {
    localStorage.removeItem(key)
  } catch {
    // Nothing was kept either.
  }
}
