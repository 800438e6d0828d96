import type { LayoutFeature } from '../../../course/layout/layout-document'
import { CompactSelect } from '../compact-select'
import type { FeatureUpdates } from '../editor-state'
import { useSplineEditor } from '../editor-store'
import { Labelled, MixedCheckbox } from './fields'
import { kindFieldReset, surfaceRename } from './kind-fields'
import styles from './panel.module.css'
import { commonValue, renderTypeOf, type SelectedShapes } from './selected-shapes'
import { surfaceSelectOptions } from './surface-options'
import { useKeptState } from './use-kept-state'

/** Makes the selected shapes another surface. */
export function SurfaceSection({ selected: { shapes } }: { selected: SelectedShapes }) {
  const { dispatch } = useSplineEditor()
  const [renames, setRenames] = useKeptState('auto-rename', true)
  const [first, ...others] = shapes
  const single = others.length === 0 ? first : undefined
  const renderType = commonValue(shapes, renderTypeOf)

  const changeSelectionSurface = (surface: string) => {
    const updatesOf = (shape: LayoutFeature): FeatureUpdates => ({
      surface,
      ...kindFieldReset(surface, shape),
      ...(renames && { name: surfaceRename(surface, shape.name) }),
    })
    if (single)
      dispatch({ type: 'UPDATE_FEATURE', featureId: single.id, updates: updatesOf(single) })
    else {
      dispatch({
        type: 'UPDATE_FEATURES_BATCH',
        featureUpdates: shapes.map(shape => ({ featureId: shape.id, updates: updatesOf(shape) })),
      })
    }
  }
  return (
    <>
      <Labelled label="Change Surface">
        <CompactSelect
          aria-label="Change Surface"
          title="Change the selected shapes to another surface"
          placeholder="-- Select Surface --"
          value={single?.surface ?? null}
          options={surfaceSelectOptions(renderType, single?.surface)}
          onChange={changeSelectionSurface}
        />
        {renderType && (
          <p className={styles.note}>
            Showing surfaces that can be {renderType === 'polygon' ? 'an area' : `a ${renderType}`}.
          </p>
        )}
      </Labelled>
      <fieldset className={styles.config}>
        <legend>Config</legend>
        <MixedCheckbox
          label="Auto-rename to surface type"
          value={renames}
          mixed={false}
          onChange={setRenames}
        />
      </fieldset>
    </>
  )
}
