import type { RegionOperation, SelectMode } from '../editor-inputs'
import { brushSizeLimits } from '../view/region-gestures'
import styles from './map-toolbar.module.css'
import { ToolbarGroup } from './toolbar-button'
import { ToolbarIcon, type ToolbarIconName } from './toolbar-icon'

const modes: readonly { id: SelectMode; label: string; icon: ToolbarIconName; title: string }[] = [
  {
    id: 'click',
    label: 'Pick',
    icon: 'pick',
    title: 'Pick: tap a shape to select it, Ctrl+tap to add one',
  },
  {
    id: 'box',
    label: 'Box',
    icon: 'box',
    title:
      'Box select: drag a box on the map to select everything it covers (Shift, or Take off, takes them off)',
  },
  {
    id: 'paint',
    label: 'Paint',
    icon: 'brush',
    title:
      'Paint select: paint over the map with the brush to select everything it covers (Shift, or Take off, takes them off)',
  },
]

const operations: readonly { id: RegionOperation; label: string; title: string }[] = [
  { id: 'add', label: 'Add', title: 'Add what the box or brush covers to the selection' },
  {
    id: 'remove',
    label: 'Take off',
    title: 'Take what the box or brush covers off the selection (Shift does this while held)',
  },
]

type SelectModeBarProps = {
  mode: SelectMode
  onMode: (mode: SelectMode) => void
  brushM: number
  onBrush: (metres: number) => void
  regionMode: RegionOperation
  onRegionMode: (operation: RegionOperation) => void
}

export function SelectModeBar(props: SelectModeBarProps) {
  const { mode, onMode, brushM, onBrush, regionMode, onRegionMode } = props
  const { min, max, step } = brushSizeLimits
  return (
    <>
      <ToolbarGroup label="Select modes">
        {modes.map(({ id, label, icon, title }) => (
          <button
            key={id}
            type="button"
            className={styles.text}
            title={title}
            aria-pressed={id === mode}
            onClick={() => onMode(id)}
          >
            <ToolbarIcon name={icon} />
            <span>{label}</span>
          </button>
        ))}
      </ToolbarGroup>
      {mode === 'paint' && (
        <ToolbarGroup title="How wide the brush is on the ground" className={styles.brush}>
          <button
            type="button"
            className={styles.text}
            aria-label="Smaller brush"
            title="Make the brush smaller"
            disabled={brushM <= min}
            onClick={() => onBrush(Math.max(min, brushM - step))}
          >
            −
          </button>
          <output aria-label="Brush size">{brushM} m</output>
          <button
            type="button"
            className={styles.text}
            aria-label="Bigger brush"
            title="Make the brush bigger"
            disabled={brushM >= max}
            onClick={() => onBrush(Math.min(max, brushM + step))}
          >
            +
          </button>
        </ToolbarGroup>
      )}
      {mode !== 'click' && (
        <ToolbarGroup label="What a box or stroke does">
          {operations.map(({ id, label, title }) => (
            <button
              key={id}
              type="button"
              className={styles.text}
              title={title}
              aria-pressed={id === regionMode}
              onClick={() => onRegionMode(id)}
            >
              {label}
            </button>
          ))}
        </ToolbarGroup>
      )}
    </>
  )
}
