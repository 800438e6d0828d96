import { useMemo, useState } from 'react'
import type { ReadyCourse } from '../map/course-map-editor'
import { canopyTreesFromTiles } from '../trees/planting/canopy-trees'
import { alignDocument, shiftBetween } from './align-document'
import { canopyLayerId, shapesLayerId } from './align-looks'
import type { LayerLooks } from './use-layer-looks'
import type { ShapeOffsets } from './use-shape-offsets'

/** The shapes as the map shows them: where the draft has them, and as the list of layers says. */
export function useAlignDocument(
  course: ReadyCourse,
  { stored, now }: ShapeOffsets,
  { lookOf }: LayerLooks,
) {
  const { frame } = course.doc
  const tiles = course.treeTiles?.tiles
  const trees = useMemo(() => (tiles ? canopyTreesFromTiles(tiles, frame) : []), [tiles, frame])
  const [shapesLook, canopyLook] = [lookOf(shapesLayerId), lookOf(canopyLayerId)]
  const built = useMemo(
    () =>
      course.stored &&
      alignDocument(
        course.stored,
        { shift: shiftBetween(now.shapes, stored.shapes), look: shapesLook },
        { trees, shift: shiftBetween(now.canopy, stored.canopy), look: canopyLook },
      ),
    [
      course.stored,
      now.shapes,
      stored.shapes,
      shapesLook,
      trees,
      now.canopy,
      stored.canopy,
      canopyLook,
    ],
  )
  // After a submit the course is built anew, and the map stays meanwhile.
  const [document, setDocument] = useState(built)
  if (built && built !== document) setDocument(built)
  return document
}
