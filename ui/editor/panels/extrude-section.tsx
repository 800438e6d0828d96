import { useState } from 'react'
import { Button } from '../../kit/button'
import { SectionToggleHeader } from '../../map/help-popover'
import { isClosed } from '../bezier/bezier-controls'
import { CompactSelect } from '../compact-select'
import type { SurfaceChoice } from '../editor-inputs'
import { useEditorState, useSplineEditor } from '../editor-store'
import { Labelled } from './fields'
import { kindFieldReset } from './kind-fields'
import styles from './panel.module.css'
import type { SelectedShapes } from './selected-shapes'
import { surfaceSelectOptions } from './surface-options'
import { usableNumber } from './transform-section'
import { useKeptState } from './use-kept-state'

type ExtrudeSectionProps = {
  selected: SelectedShapes
  /** The kinds that the step offers. */
  choices?: readonly SurfaceChoice[]
}

/** Draws a band of another surface round the selected areas. */
export function ExtrudeSection({ selected: { shapes, ids }, choices }: ExtrudeSectionProps) {
  const { dispatch } = useSplineEditor()
  const drawn = useEditorState(state => state.selectedSurface)
  const [isOpen, setOpen] = useKeptState('extrude', false)
  const [offset, setOffset] = useKeptState('extrude offset', '1')
  const [picked, setPicked] = useState<{ surface: string; of: string } | null>(null)
  const [first] = shapes
  // What was picked holds for this selection only.
  const selection = [shapes.length, first?.id, first?.surface, drawn].join('|')
  const usual = first?.surface ?? drawn
  const offered = !choices || choices.some(({ surface }) => surface === usual)
  const surface =
    picked?.of === selection ? picked.surface : offered ? usual : choices?.[0]?.surface
  const offsetMeters = usableNumber(offset)
  const isPossible = shapes.every(isClosed) && surface && offsetMeters !== null
  return (
    <div className={styles.section}>
      <SectionToggleHeader
        label="Extrude"
        topic="extrude"
        action={isOpen ? 'Hide' : 'Show'}
        onToggle={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <>
          <Labelled label="Extrude Surface">
            <CompactSelect
              aria-label="Extrude Surface"
              title="The surface of the band extruded round the selected shapes"
              value={surface}
              options={
                choices?.map(choice => ({ value: choice.surface, label: choice.label })) ??
                surfaceSelectOptions()
              }
              onChange={chosen => setPicked({ surface: chosen, of: selection })}
            />
          </Labelled>
          <Labelled label="Offset (meters)">
            <input
              type="number"
              className={styles.number}
              aria-label="Offset in metres"
              title="How far the band reaches past the selected shapes' edges, in metres"
              step={0.1}
              value={offset}
              onChange={event => setOffset(event.currentTarget.value)}
            />
          </Labelled>
          <Button
            size="sm"
            title="Draw a band of the surface picked round the selected shapes, the offset wide"
            disabled={!isPossible}
            onClick={() => {
              if (!first || !surface || offsetMeters === null) return
              const updates = { surface, ...kindFieldReset(surface, first) }
              dispatch({ type: 'EXTRUDE_FEATURES', featureIds: ids, offsetMeters, updates })
            }}
          >
            Extrude
          </Button>
        </>
      )}
    </div>
  )
}
