/** Shows and hides whole groups of shapes on the map. */

import { type ComponentProps, useMemo } from 'react'
import { useStoreValue } from '../frame/value-store'
import checkbox from '../kit/checkbox.module.css'
import { toggled } from '../kit/toggled'
import { visibilityGroupOf, visibilityGroups } from './canvas/visibility-groups'
import type { StepGroup } from './editor-inputs'
import { patch } from './editor-session'
import { useEditorSession } from './editor-session-context'
import { useRestingEditorState } from './editor-store'
import { FoldingPanel } from './folding-panel'
import { useKeptState } from './panels/use-kept-state'
import styles from './spline-editor.module.css'

type VisibilityBoxProps = Pick<ComponentProps<typeof FoldingPanel>, 'tour' | 'hints' | 'children'>

function VisibilityBox(props: VisibilityBoxProps) {
  const [isFolded, setFolded] = useKeptState('visibility folded', false)
  return <FoldingPanel label="Visibility" isFolded={isFolded} onFold={setFolded} {...props} />
}

type GroupRowProps = {
  label: string
  count: number
  shown: boolean
  title?: string
  name?: string
  onShow: (shown: boolean) => void
}

function GroupRow({ label, count, shown, title, name, onShow }: GroupRowProps) {
  return (
    <label className={styles.groupRow} title={title}>
      <input
        type="checkbox"
        className={checkbox.box}
        aria-label={name}
        checked={shown}
        onChange={event => onShow(event.target.checked)}
      />
      <span>{label}</span>
      <span className={styles.count}>{count.toLocaleString()}</span>
    </label>
  )
}

export function StepVisibility({ groups }: { groups: readonly StepGroup[] }) {
  const { visibility } = useEditorSession().session
  const { steps, opacity } = useStoreValue(visibility)
  return (
    <VisibilityBox
      tour="studio-steps-shown"
      hints={{ fold: 'Fold the visibility away', unfold: 'Show the visibility' }}
    >
      <label
        className={styles.opacity}
        title="How strongly the shapes are filled over the imagery: their borders stay solid"
      >
        <span>Opacity</span>
        <input
          type="range"
          min={0}
          max={1}
          step={0.05}
          aria-label="Shapes' opacity"
          value={opacity}
          onChange={event => patch(visibility, { opacity: event.target.valueAsNumber })}
        />
        <output>{Math.round(opacity * 100)}%</output>
      </label>
      {groups.map(({ id, label, count, featureIds }) => (
        <GroupRow
          key={id}
          label={label}
          name={`Show ${label}`}
          title={`Show or hide the ${label} shapes`}
          count={count ?? featureIds.length}
          shown={steps.has(id)}
          onShow={shown => patch(visibility, { steps: toggled(steps, id, shown) })}
        />
      ))}
    </VisibilityBox>
  )
}

export function SurfaceVisibility() {
  const { visibility } = useEditorSession().session
  const { surfaceGroups } = useStoreValue(visibility)
  const features = useRestingEditorState(state => state.features)
  const counts = useMemo(() => {
    const counted = new Map<string, number>()
    for (const { surface } of features) {
      const group = visibilityGroupOf(surface)
      counted.set(group, (counted.get(group) ?? 0) + 1)
    }
    return counted
  }, [features])
  if (counts.size < 2) return null
  return (
    <VisibilityBox>
      {visibilityGroups
        .filter(({ id }) => counts.has(id))
        .map(({ id, label }) => (
          <GroupRow
            key={id}
            label={label}
            count={counts.get(id)!}
            shown={surfaceGroups.has(id)}
            onShow={shown =>
              patch(visibility, { surfaceGroups: toggled(surfaceGroups, id, shown) })
            }
          />
        ))}
    </VisibilityBox>
  )
}
