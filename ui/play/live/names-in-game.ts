import type { LayoutFeature } from '../../../course/layout/records'

export type NamedShape = Pick<LayoutFeature, 'id' | 'name'>

let known: { courseId: string; shapes: readonly NamedShape[] } | null = null

/**
 * What the game calls the shapes of a course: their names in the stored course when it was loaded. A
 * submit numbers them anew, and the game would take one bunker for the next.
 */
export function namesInGame(
  courseId: string,
  stored: { features: readonly NamedShape[] },
): readonly NamedShape[] {
  if (known?.courseId !== courseId) {
    known = { courseId, shapes: stored.features.map(({ id, name }) => ({ id, name })) }
  }
  return known.shapes
}

/** When the game loads the course anew, or closes. */
export function forgetNamesInGame() {
  known = null
}
