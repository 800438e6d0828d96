import { HelpHeading } from '../../map/help-popover'
import { isClosed } from '../bezier/bezier-controls'
import { nodeTypeAt, nodeTypeRows } from '../bezier/node-types'
import { isStraightSurface } from '../canvas/surface-kinds'
import { useEditorScreen } from '../editor-screen'
import { useEditorState, useSplineEditor } from '../editor-store'
import { seededControls } from '../new-shape'
import { ChoiceButtons } from './fields'
import styles from './panel.module.css'
import type { SelectedShapes } from './selected-shapes'

type Selected = { selected: SelectedShapes }

const nodeChoices = nodeTypeRows.map(({ type, label, key, hint }) => ({
  value: type,
  label,
  title: `Shift+${key.toUpperCase()} — ${hint}`,
}))

/** How the outline runs through the selected node. */
export function NodeSection({ selected: { shapes } }: Selected) {
  const { dispatch } = useSplineEditor()
  const selection = useEditorState(state => state.selection)
  const [shape] = shapes
  if (selection.type !== 'point' || shape?.curveMode !== 'bezier') return null
  const { featureId, pointIndex } = selection
  return (
    <div className={styles.section}>
      <HelpHeading text={`Node ${pointIndex + 1}`} topic="nodes" />
      <ChoiceButtons
        label="Node type"
        choices={nodeChoices}
        value={nodeTypeAt(shape, pointIndex)}
        onChoose={nodeType => dispatch({ type: 'SET_NODE_TYPE', featureId, pointIndex, nodeType })}
      />
    </div>
  )
}

/** Puts all handles of the shapes anew. */
export function EdgesSection({ selected: { shapes, updateEach } }: Selected) {
  const { drawing } = useEditorScreen()
  if (shapes.every(one => one.renderType === 'point' || isStraightSurface(one.surface))) return null
  const reseed = (edgeStyle: 'curved' | 'straight') =>
    updateEach(shape => ({
      curveEnabled: true,
      curveMode: 'bezier',
      bezierControls: seededControls(shape.points, isClosed(shape), {
        edgeStyle,
        tension: shape.curveTension ?? drawing.get().tension,
      }),
    }))
  return (
    <div className={styles.section}>
      <HelpHeading text="Edges" topic="edges" />
      <ChoiceButtons
        label="Edges"
        choices={[
          {
            value: 'curved',
            label: 'Smooth',
            title: 'Re-seed handles on the tangents — smooths the shape through its points',
          },
          {
            value: 'straight',
            label: 'Straighten',
            title: 'Re-seed handles on the chords — straight edges you can still bend',
          },
        ]}
        value={undefined}
        onChoose={reseed}
      />
    </div>
  )
}
