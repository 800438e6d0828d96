import type { WandSettings } from '../drawing-settings'
import { ChoiceButtons, SliderField } from './fields'
import styles from './panel.module.css'
import { useDrawingSettings } from './use-drawing-settings'

const modes = [
  {
    value: 'sam2',
    label: 'SAM2 (AI)',
    note: 'Click inside a surface; an AI model segments it. Slower (a few seconds) but follows real boundaries. Enable a Google/Bing satellite overlay first.',
  },
  {
    value: 'flood',
    label: 'Color fill',
    note: "Click a region; flood-fills by color. Instant, but only works where there's a hard color edge. Enable a Google/Bing satellite overlay first.",
  },
] as const

/** How a click on the imagery becomes a shape. */
export function WandPanel() {
  const { settings, change } = useDrawingSettings()
  const { wand } = settings
  const set = (changes: Partial<WandSettings>) => change({ wand: { ...wand, ...changes } })
  const isFlood = wand.mode === 'flood'
  return (
    <div className={styles.section}>
      <ChoiceButtons
        label="How the wand traces"
        choices={modes}
        value={wand.mode}
        onChoose={mode => set({ mode })}
      />
      <p className={styles.note}>{modes.find(({ value }) => value === wand.mode)?.note}</p>
      {isFlood && (
        <SliderField
          label="Color tolerance"
          text={String(wand.colourTolerance)}
          value={wand.colourTolerance}
          min={5}
          max={120}
          step={1}
          note="Higher = grabs more shades (looser match)."
          onChange={colourTolerance => set({ colourTolerance })}
        />
      )}
      <SliderField
        label="Simplify (m)"
        text={wand.simplifyMeters.toFixed(2)}
        value={wand.simplifyMeters}
        min={0}
        max={5}
        step={0.05}
        note="Min detail in meters. 0 = finest (~0.1 m); higher = fewer, smoother points."
        onChange={simplifyMeters => set({ simplifyMeters })}
      />
      {isFlood && (
        <SliderField
          label="Edge cleanup"
          text={String(wand.edgeCleanup)}
          value={wand.edgeCleanup}
          min={0}
          max={5}
          step={1}
          note="0 = off. Cleans speckle, but >1 can erode small greens/bunkers."
          onChange={edgeCleanup => set({ edgeCleanup })}
        />
      )}
      {wand.isTracing && <p className={styles.note}>Tracing…</p>}
      {wand.status && (
        <output className={styles.status} data-kind={wand.status.kind}>
          {wand.status.message}
        </output>
      )}
    </div>
  )
}
