import { pointListKey, stableIdText } from '../../../course/sources/document/stable-ids'

/** What a golf shape's outline is called on the client's map. */
export function outlineOfShape(courseId: string, shapeId: string): string {
  const key = pointListKey({ points: [], shape: { shapeId, ring: 0 } })
  return stableIdText(courseId, `pts|${key}`, 0)
}
