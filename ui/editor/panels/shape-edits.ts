/** What a panel of settings edits: several shapes at once, of which the first is shown. */
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { FeatureUpdates } from '../editor-state'

export interface ShapeEdits {
  feature: LayoutFeature
  features: readonly LayoutFeature[]
  /** A field without a value is cleared, and its usual value holds again. */
  update: (updates: FeatureUpdates) => void
  /** For changes that depend on what each shape holds. */
  updateEach: (change: (shape: LayoutFeature) => FeatureUpdates) => void
}

export function valuesDiffer(
  shapes: readonly LayoutFeature[],
  read: (shape: LayoutFeature) => unknown,
): boolean {
  const [first, ...others] = shapes
  if (!first || others.length === 0) return false
  const value = read(first)
  return others.some(shape => !Object.is(read(shape), value))
}

/** What a select shows when the shapes differ; it cannot be chosen. */
export const mixedValue = '__mixed__'
export const mixedOption = { value: mixedValue, label: 'Multiple values', isDisabled: true }
