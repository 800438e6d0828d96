import { housePresetLabels, housePresets } from '../../../course/catalogs/buildings/house-preset'
import type { MapPanelProps } from '../map/map-panel-props'
import { LookPanel } from './look-panel'
import { LookSelect } from './look-select'
import styles from './map-panels.module.css'

const options = housePresets.map(value => ({ value, label: housePresetLabels[value] }))

export function BuildingStylePanel({ course }: MapPanelProps) {
  const { look, lookChanges, setLook } = course
  return (
    <LookPanel name="The course's buildings" title="Course buildings" tour="biome-settings">
      <LookSelect
        label="Building style"
        name="The course's building style"
        title="Which styles the houses around the course are built in"
        value={look.housePreset ?? ''}
        options={options}
        onPick={housePreset => setLook({ housePreset })}
      />
      {lookChanges.housePreset !== undefined && (
        <p className={styles.hint}>Picked for this course, in your draft.</p>
      )}
    </LookPanel>
  )
}
