/** What a player did to the shapes on the map at once, and what the rules for each kind of shape answer. */
import type { FeatureSource, LayoutDocument, LayoutFeature } from '../../layout/layout-document'
import type { PreparedSources, SourceEdit } from '../../sources/document/prepared-sources'
import type { AttributeChanges } from './shape-attributes'

export type ShapeEditing = {
  /** With the draft's edits. */
  sources: PreparedSources
  layout: LayoutDocument
  newId: () => string
  /** As the course was opened; what comes back to it is stored exactly as it was. */
  base?: { sources: PreparedSources; doc: LayoutDocument }
}

export type ShapeGesture = ShapeEditing & {
  /** All after it, by id. */
  shapes: ReadonlyMap<string, LayoutFeature>
}

/** A shape of the course that was deleted, or is another record now. */
export type TouchedShape = { source: FeatureSource; before: LayoutFeature; after?: LayoutFeature }

export type ShapeOutcome =
  | SourceEdit
  /** Of one unit, beside what else changes in it. */
  | { op: 'fields'; unitId: string; fields: AttributeChanges }
  /** The shape is this unit from now on. */
  | { op: 'becomes'; shapeId: string; unitId: string }
  | ReturnType<typeof refuse>

export const refuse = (reason: string) => ({ op: 'refuse' as const, reason })
