import { type ReactNode, useId } from 'react'
import { Button } from '../../kit/button'
import { Checkbox } from '../../kit/checkbox'
import { Dialog } from '../../kit/dialog'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'
import { NativeSurfaceOptions } from '../panels/surface-options'
import styles from './import-svg-dialog.module.css'
import type { SvgImportOptions } from './import-svg-shapes'
import type { SvgSummary } from './svg-summary'

type ImportSvgDialogProps = {
  open: boolean
  summary: SvgSummary | null
  canvasSize: number
  error: string | null
  options: SvgImportOptions
  onOptions: (changes: Partial<SvgImportOptions>) => void
  onImport: (replaceExisting: boolean) => void
  onCancel: () => void
}

export function ImportSvgDialog({
  open,
  summary,
  canvasSize,
  error,
  options,
  onOptions,
  onImport,
  onCancel,
}: ImportSvgDialogProps) {
  const surfaceId = useId()
  return (
    <Dialog
      open={open}
      title="Import SVG"
      onClose={onCancel}
      footer={
        <>
          <Button onClick={onCancel}>Cancel</Button>
          <Button onClick={() => onImport(true)}>Replace All Existing</Button>
          <Button variant="primary" onClick={() => onImport(false)}>
            Add to Existing (Merge)
          </Button>
        </>
      }
    >
      <div className={styles.body}>
        {summary && <Summary summary={summary} canvasSize={canvasSize} />}
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
        <div className={styles.surface}>
          <label htmlFor={surfaceId}>Default Surface Type</label>
          <select
            id={surfaceId}
            value={options.defaultSurface}
            onChange={event => onOptions({ defaultSurface: event.currentTarget.value })}
          >
            <NativeSurfaceOptions />
          </select>
        </div>
        <Checkbox
          label="Detect Shape Types"
          hint="Import strokes as lines, fills as polygons"
          checked={options.detectRenderType}
          onChange={event => onOptions({ detectRenderType: event.currentTarget.checked })}
        />
        <details className={styles.advanced}>
          <summary>Advanced Options</summary>
          <div>
            <NumberOption
              label="Scale Factor"
              value={options.scale}
              usual={1}
              step={0.1}
              min={0.01}
              onChange={scale => onOptions({ scale })}
            />
            <NumberOption
              label="Offset X"
              value={options.offsetX}
              usual={0}
              onChange={offsetX => onOptions({ offsetX })}
            />
            <NumberOption
              label="Offset Y"
              value={options.offsetY}
              usual={0}
              onChange={offsetY => onOptions({ offsetY })}
            />
          </div>
          <p>
            Note: Import auto-calculates transform and centers on canvas unless you modify these
            values.
          </p>
        </details>
      </div>
    </Dialog>
  )
}

function Summary({ summary, canvasSize }: { summary: SvgSummary; canvasSize: number }) {
  const { shapeCount, documentSize, viewBox } = summary
  const sizeText = ({ width, height }: { width: number; height: number }) =>
    `${width.toFixed(1)} x ${height.toFixed(1)}`
  const lines: ReactNode[] = [
    `${shapeCount} shapes found`,
    documentSize && `Document: ${sizeText(documentSize)} ${documentSize.unit}`,
    viewBox && `ViewBox: ${sizeText(viewBox)}`,
    `Canvas: ${canvasSize}m x ${canvasSize}m`,
  ]
  return (
    <ul className={styles.summary}>
      {lines.map(line => line && <li key={String(line)}>{line}</li>)}
    </ul>
  )
}

type NumberOptionProps = {
  label: string
  value: number
  /** Holds for a text that is no number. */
  usual: number
  step?: number
  min?: number
  onChange: (value: number) => void
}

/** Keeps the text as it is typed: "-" and "0." are on the way to a number. */
function NumberOption({ label, value, usual, step, min, onChange }: NumberOptionProps) {
  return (
    <Field label={label}>
      <FormInput
        type="number"
        defaultValue={value}
        step={step}
        min={min}
        onChange={event => onChange(Number.parseFloat(event.currentTarget.value) || usual)}
      />
    </Field>
  )
}
