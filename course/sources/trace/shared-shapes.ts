import type { PreparedSources } from '../document/prepared-sources'

/** The shapes that other courses use too, by the point lists they are drawn from. */
export function sharedShapesByPointList<Shape>(
  { pointLists }: Pick<PreparedSources, 'pointLists'>,
  sharedShapes: ReadonlyMap<string, Shape>,
): Map<string, Shape> {
  const found = new Map<string, Shape>()
  for (const { id, shape } of pointLists) {
    const shared = shape && sharedShapes.get(shape.shapeId)
    if (shared !== undefined) found.set(id, shared)
  }
  return found
}
