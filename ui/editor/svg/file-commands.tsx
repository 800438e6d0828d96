/** Drawings in and out of the editor, and saving, in the toolbar. */

import { useRef, useState } from 'react'
import { useStoreValue } from '../../frame/value-store'
import checkbox from '../../kit/checkbox.module.css'
import { raiseQuadraticControls } from '../bezier/bezier-controls'
import { useEditorScreen } from '../editor-screen'
import { patch } from '../editor-session'
import { useEditorSession } from '../editor-session-context'
import { useSplineEditor } from '../editor-store'
import { surfaceGroupsOf } from '../shown-shapes'
import styles from '../toolbar/map-toolbar.module.css'
import { downloadFile, inkscapeFiles, packFiles, zipNameOf } from './export-for-inkscape'
import { ImportSvgDialog } from './import-svg-dialog'
import { defaultImportOptions, importSvgShapes, isValidSvgText } from './import-svg-shapes'
import { type SvgSummary, svgSummary } from './svg-summary'

export function FileCommands() {
  const { inputs } = useEditorScreen()
  const { showImportButton = true, showSaveButton = true, onSave } = inputs
  return (
    <>
      {showImportButton && (
        <>
          <ImportSvgButton />
          <ExportSvgButton />
        </>
      )}
      {onSave && showSaveButton && <SaveButtons />}
    </>
  )
}

const messageOf = (error: unknown) => (error instanceof Error && error.message) || 'Unknown error'

type Chosen = { text: string; summary: SvgSummary | null }

function ImportSvgButton() {
  const { dispatch, getState, canvasSize } = useSplineEditor()
  const { importError, requestShapeReplace } = useEditorScreen()
  const { visibility } = useEditorSession().session
  const error = useStoreValue(importError)
  const picker = useRef<HTMLInputElement>(null)
  const [chosen, setChosen] = useState<Chosen | null>(null)
  const [options, setOptions] = useState(defaultImportOptions)

  const fail = (message: string) => {
    importError.set(message)
    setChosen(null)
  }
  const readFile = async (file: File) => {
    let text: string
    try {
      text = await file.text()
    } catch {
      return fail('Failed to read file')
    }
    try {
      if (!isValidSvgText(text)) return fail('Invalid SVG file. Please select a valid SVG.')
      importError.set(null)
      setChosen({ text, summary: svgSummary(text) })
    } catch (failure) {
      fail(`Failed to read SVG: ${messageOf(failure)}`)
    }
  }
  const close = () => {
    setChosen(null)
    importError.set(null)
  }
  const importShapes = (replaceExisting: boolean) => {
    if (!chosen) return
    try {
      const { features, layers, warnings } = importSvgShapes(chosen.text, canvasSize, options)
      if (warnings.length > 0) console.warn('SVG import warnings:', warnings)
      if (features.length === 0) {
        importError.set('No shapes could be imported from the SVG')
        return
      }
      const replaced = replaceExisting ? getState().features.map(({ id }) => id) : []
      requestShapeReplace(replaced, () => {
        dispatch({
          type: 'IMPORT_FEATURES',
          features: features.map(raiseQuadraticControls),
          layers,
          replaceExisting,
        })
        // Shapes that came in unseen would look as if nothing had.
        const shown = [...visibility.get().surfaceGroups, ...surfaceGroupsOf(features)]
        patch(visibility, { surfaceGroups: new Set(shown) })
        close()
      })
    } catch (failure) {
      importError.set(`Import failed: ${messageOf(failure)}`)
    }
  }
  return (
    <>
      <button
        type="button"
        className={styles.text}
        title="Add the shapes of a drawing to the course"
        onClick={() => picker.current?.click()}
      >
        Import SVG
      </button>
      <input
        ref={picker}
        type="file"
        accept=".svg"
        hidden
        onChange={event => {
          const file = event.currentTarget.files?.[0]
          // So that the same file can be chosen again.
          event.currentTarget.value = ''
          if (file) void readFile(file)
        }}
      />
      <ImportSvgDialog
        open={chosen !== null}
        summary={chosen?.summary ?? null}
        canvasSize={canvasSize}
        error={error}
        options={options}
        onOptions={changes => setOptions({ ...options, ...changes })}
        onImport={importShapes}
        onCancel={close}
      />
    </>
  )
}

function ExportSvgButton() {
  const { getState, canvasSize, courseTitle = 'course', assets } = useSplineEditor()
  const [isExporting, setExporting] = useState(false)
  const exportForInkscape = async () => {
    setExporting(true)
    try {
      // Large courses take a moment, and the button says so first.
      await new Promise(resolve => setTimeout(resolve, 50))
      const files = await inkscapeFiles({ ...getState(), canvasSize, files: assets.files })
      downloadFile(await packFiles(files), zipNameOf(courseTitle))
    } catch (error) {
      console.error('Failed to export for Inkscape:', error)
    } finally {
      setExporting(false)
    }
  }
  return (
    <button
      type="button"
      className={styles.text}
      title="Download the course as a drawing for Inkscape, with its pictures and colours"
      disabled={isExporting}
      onClick={exportForInkscape}
    >
      {isExporting ? 'Exporting...' : 'Export SVG'}
    </button>
  )
}

function SaveButtons() {
  const { isSaving, save, autosave, setAutosave } = useEditorScreen().saving
  return (
    <>
      <button
        type="button"
        className={styles.text}
        title="Save the course"
        disabled={isSaving}
        onClick={save}
      >
        {isSaving ? 'Saving...' : 'Save'}
      </button>
      <label className={styles.text} title="Save by itself every minute">
        <input
          type="checkbox"
          className={checkbox.box}
          checked={autosave}
          onChange={event => setAutosave(event.currentTarget.checked)}
        />
        Autosave
      </label>
    </>
  )
}
