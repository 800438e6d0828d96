import { useSyncExternalStore } from 'react'
import { getPanSpeed, panSpeedLimits, setPanSpeed, subscribePanSpeed } from '../../map/pan-speed'
import styles from './map-toolbar.module.css'
import { ToolbarGroup } from './toolbar-button'

export function ZoomBox({ zoomPercent, onReset }: { zoomPercent: number; onReset: () => void }) {
  return (
    <ToolbarGroup className={styles.zoom}>
      <span className={styles.percent}>{zoomPercent}%</span>
      <button type="button" className={styles.text} title="Reset View (0)" onClick={onReset}>
        Reset
      </button>
      <PanSpeedSlider />
    </ToolbarGroup>
  )
}

const panSpeedHint =
  'How far the map moves for each drag: slower for fine work, faster to cross a big course'

export function PanSpeedSlider() {
  const speed = useSyncExternalStore(subscribePanSpeed, getPanSpeed)
  return (
    <label className={styles.panSpeed} title={panSpeedHint}>
      <span>
        Pan <span>speed</span>
      </span>
      <input
        type="range"
        aria-label="Pan speed"
        title={panSpeedHint}
        {...panSpeedLimits}
        value={speed}
        onChange={event => setPanSpeed(event.target.valueAsNumber)}
      />
      <output>{speed}×</output>
    </label>
  )
}
