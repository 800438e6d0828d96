/** What a player can turn the picked ground into. */
import type { LayoutDocument } from '../../layout/layout-document'

type Choice = { surface: string; label: string }

const rowSurfaces: readonly Choice[] = [
  { surface: 'green', label: 'Green' },
  { surface: 'fringe', label: 'Fringe' },
  { surface: 'tee', label: 'Tee' },
  { surface: 'fairway', label: 'Fairway' },
  { surface: 'semi_rough', label: 'Semi-rough' },
  { surface: 'sand', label: 'Bunker' },
  { surface: 'rough', label: 'Rough' },
]

const choicesOfKind = {
  /** A shape that is stored as one. */
  row: [
    ...rowSurfaces,
    { surface: 'deep_rough', label: 'Deep rough' },
    { surface: 'desert', label: 'Desert' },
    { surface: 'pine_straw', label: 'Pine straw' },
  ],
  /** A band that grew from the course's ground. */
  grown: [
    { surface: 'deep_rough', label: 'Deep rough' },
    { surface: 'desert', label: 'Desert' },
    { surface: 'rough', label: 'Rough' },
    { surface: 'pine_straw', label: 'Pine straw' },
  ],
  /** The ground under trees. */
  tree: [
    { surface: 'pine_straw', label: 'Pine straw' },
    { surface: 'rough', label: 'Mown rough' },
    { surface: 'deep_rough', label: 'Deep rough' },
    { surface: 'desert', label: 'Desert' },
  ],
} as const satisfies Record<string, readonly Choice[]>

export type GroundShapeKind = keyof typeof choicesOfKind

export function groundShapeKind(
  { sources }: Pick<LayoutDocument, 'sources'>,
  featureId: string,
  surface: string | undefined,
): GroundShapeKind | undefined {
  const source = sources.get(featureId)
  if (!source?.editable) return undefined
  const { role, unitIds, pointsId } = source
  const isStored = unitIds.length > 0 && pointsId !== null
  switch (role) {
    case 'tree-ground':
    case 'stored-tree-ground':
      return 'tree'
    case 'native-band':
    case 'rough-band':
      return 'grown'
    case 'ground-band':
      return isStored ? 'row' : 'grown'
    default:
      return isStored && rowSurfaces.some(golf => golf.surface === surface) ? 'row' : undefined
  }
}

/** None unless all of the shapes can become the same. */
export function groundTypeChoices(
  layout: Pick<LayoutDocument, 'features' | 'sources'> | undefined,
  featureIds: readonly string[],
): readonly Choice[] | null {
  if (!layout || featureIds.length === 0) return null
  const picked = new Set(featureIds)
  const surfaces = new Map(
    layout.features.flatMap(({ id, surface }) => (picked.has(id) ? [[id, surface] as const] : [])),
  )
  const kinds = new Set(featureIds.map(id => groundShapeKind(layout, id, surfaces.get(id))))
  const [kind] = kinds
  return kinds.size === 1 && kind ? choicesOfKind[kind] : null
}
