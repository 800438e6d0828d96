import { useStoreValue } from '../../frame/value-store'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import { duplicate } from '../editor-commands'
import { useEditorScreen } from '../editor-screen'
import { useEditorSession } from '../editor-session-context'
import { useEditorState, useSplineEditor } from '../editor-store'
import { canMerge, mergedShape } from '../merge/merge-shapes'
import { splitBlockReason, splitShape } from '../merge/split-shape'
import styles from './panel.module.css'
import { commonValue, renderTypeOf, type SelectedShapes } from './selected-shapes'
import { surfaceNounSingular } from './selection-words'
import { surfaceLabel } from './surface-options'

export function SelectionButtons({ selected: { shapes, ids } }: { selected: SelectedShapes }) {
  const { session } = useEditorSession()
  const { inputs, requestShapeDelete, selectAll } = useEditorScreen()
  const surface = commonValue(shapes, shape => shape.surface)
  const layerId = commonValue(shapes, shape => shape.layerId)
  const layer = useEditorState(({ layers }) => layers.find(({ id }) => id === layerId))
  const isStep = !!inputs.stepGroups
  const isSingle = shapes.length === 1
  const blockReason = inputs.copyBlockReason?.(shapes) ?? null
  const button = (label: string, title: string, act: () => void, isDisabled = false) => (
    // A double click would make two copies.
    <Button size="sm" title={title} disabled={isDisabled} onClick={onFirstClick(act)}>
      {label}
    </Button>
  )
  return (
    <div className={styles.buttons}>
      {button(
        isStep ? 'Duplicate' : 'Duplicate Selected',
        blockReason ?? 'Make a copy of the selected shapes beside them',
        () => duplicate.run(session),
        blockReason !== null,
      )}
      {surface &&
        button(
          isStep
            ? `Select every ${surfaceNounSingular(surface)}`
            : `Select All ${surfaceLabel(surface)}`,
          `Select every ${surfaceLabel(surface)} shape on visible, unlocked layers`,
          () => selectAll({ surface }),
        )}
      {!isStep &&
        layer &&
        button('Select All in Layer', `Select every shape on the "${layer.name}" layer`, () =>
          selectAll({ layerId: layer.id }),
        )}
      {isSingle && renderTypeOf(shapes[0]!) === 'polygon' && (
        <SplitButton shape={shapes[0]!} blockReason={blockReason} />
      )}
      {!isSingle && <MergeButton shapes={shapes} blockReason={blockReason} />}
      {inputs.shapeList && (
        <Button
          size="sm"
          title={
            isSingle
              ? 'Delete this shape from the course'
              : `Delete these ${shapes.length} shapes from the course`
          }
          onClick={() => requestShapeDelete(ids)}
        >
          Delete
        </Button>
      )}
    </div>
  )
}

type Blocked = { blockReason: string | null }

function SplitButton({
  shape,
  blockReason,
}: Blocked & { shape: SelectedShapes['shapes'][number] }) {
  const { dispatch, getState } = useSplineEditor()
  const { pickedPoints, requestShapeReplace } = useEditorScreen()
  const picked = useStoreValue(pickedPoints)
  const indices = picked?.featureId === shape.id ? picked.indices : []
  const reason = blockReason ?? splitBlockReason([shape], indices)
  const split = () => {
    const splitFeatures = splitShape(shape, indices, getState().features)
    if (!splitFeatures) return
    requestShapeReplace([shape.id], () => {
      dispatch({ type: 'SPLIT_FEATURE', featureId: shape.id, splitFeatures })
      pickedPoints.set(null)
    })
  }
  return (
    <Button
      size="sm"
      disabled={reason !== null}
      title={reason ?? 'Split selected shape using the two selected points'}
      onClick={split}
    >
      Split Shape
    </Button>
  )
}

function MergeButton({ shapes, blockReason }: Blocked & Pick<SelectedShapes, 'shapes'>) {
  const { dispatch, getState } = useSplineEditor()
  const { requestShapeReplace } = useEditorScreen()
  const reason =
    blockReason ?? (canMerge(shapes) ? null : 'Merge requires polygon shapes on the same surface')
  const merge = () => {
    const merged = mergedShape(shapes, getState().features.length)
    if (!merged) return
    const featureIds = shapes.map(({ id }) => id)
    requestShapeReplace(featureIds, () =>
      dispatch({ type: 'MERGE_FEATURES', featureIds, mergedFeatures: [merged] }),
    )
  }
  return (
    <Button
      size="sm"
      disabled={reason !== null}
      title={reason ?? 'Merge selected polygon shapes'}
      onClick={merge}
    >
      Merge Shapes
    </Button>
  )
}
