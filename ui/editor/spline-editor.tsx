/*
 * Puts the whole editor together and ties it to the host. The outer component sets up the store;
 * the body inside it makes one session and passes the host's current inputs into it, and the hooks
 * below connect that session to the host's document, the keys and the visibility of groups.
 * Changes made in the editor travel back through the host's callbacks and the imperative handle.
 * Session, gestures and reports are made once and keep their identity, so effects that depend on
 * them do not start over with each render.
 */
import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useMemo, useState } from 'react'
import { useStoreValue } from '../frame/value-store'
import { DeleteQuestion } from './delete-question'
import { addShape, finishShape, undoLastPoint } from './draw-shapes'
import { currentDrawKind } from './drawing-settings'
import { EditReports } from './edit-reports'
import { editorHandle } from './editor-handle'
import type { EditorBodyInputs, SplineEditorHandle, SplineEditorInputs } from './editor-inputs'
import { type EditorScreen, EditorScreenContext } from './editor-screen'
import { createEditorSession, type EditorSession, followDocument } from './editor-session'
import { EditorSessionContext, type EditorSessionValue } from './editor-session-context'
import { SplineEditorProvider, useEditorState, useSplineEditor } from './editor-store'
import { canvasSizeOf } from './initial-state'
import { magicWandTrace } from './magic-wand'
import { MapArea } from './map-area'
import { OverlaysSidebar } from './overlays-sidebar'
import { PropertiesSidebar } from './properties-sidebar'
import { selectedIds } from './reducer/reducer-parts'
import { selectAll } from './select-all'
import {
  requestLayerDelete,
  requestPointDelete,
  requestShapeDelete,
  requestShapeReplace,
} from './shape-deletion'
import { showNewGroups, showNewSteps } from './shown-shapes'
import styles from './spline-editor.module.css'
import { useDefaultLook } from './use-default-look'
import { useDocumentSaving } from './use-document-saving'
import { carriesNudgesOn, editorKeys, nudgePauseMs } from './view/editor-keys'
import { MapGestures } from './view/map-gestures'

type EditorRef = { ref?: Ref<SplineEditorHandle> }

/** The course map editor, whole. Another course takes another one: give it a `key`. */
export function SplineEditor({
  assets,
  courseTitle,
  initialData,
  practiceMode,
  customOverlayUrls,
  viewport,
  ref,
  ...inputs
}: SplineEditorInputs & EditorRef) {
  // The props named above go to the store; whatever is left over goes to the body as `inputs`,
  // which is therefore a new object at each render of this component.
  return (
    <SplineEditorProvider
      assets={assets}
      courseTitle={courseTitle}
      canvasSize={canvasSizeOf(assets)}
      initialData={initialData}
      practiceMode={practiceMode}
      customOverlayUrls={customOverlayUrls}
      viewport={viewport}
    >
      <EditorBody inputs={inputs} ref={ref} />
    </SplineEditorProvider>
  )
}

function EditorBody({ inputs, ref }: { inputs: EditorBodyInputs } & EditorRef) {
  const editor = useSplineEditor()
  // The initializer runs once per mount, so the session sees only the first inputs here. Later
  // ones reach it through `session.inputs`.
  const [value] = useState(() => {
    const session = createEditorSession(editor, inputs)
    return { session, gestures: new MapGestures(session) }
  })
  const { session } = value
  // Before anything else, so that what follows works with what the host gives now.
  useLayoutEffect(() => session.inputs.set(inputs), [session, inputs])
  useEffect(() => followDocument(session), [session])
  useEffect(() => {
    session.trace.current = point => void magicWandTrace(session, point)
  }, [session])
  // `reports` is needed by the keys and by the handle, so this hook has to come before both.
  const reports = useHostDocument(session, inputs)
  useEditorKeys(value, reports)
  const { saving, panel } = useDocumentSaving(session, !!inputs.onSave)
  useDefaultLook(inputs.courseLocation)
  useNewGroups(session, inputs)
  useImperativeHandle(ref, () => editorHandle(session, reports, saving), [session, reports, saving])

  // The value keeps its identity until the inputs, the saving panel or the session change, which
  // spares the components that read this context a render. The functions bind the session, so
  // those components need not pass it.
  const screen = useMemo<EditorScreen>(
    () => ({
      inputs,
      saving: panel,
      drawing: session.drawing,
      pickedPoints: session.pickedPoints,
      importError: session.importError,
      kept: session.kept,
      finishShape: () => finishShape(session),
      undoLastPoint: () => undoLastPoint(session),
      addShape: shape => addShape(session, shape),
      selectAll: only => selectAll(session, only),
      requestShapeDelete: ids => requestShapeDelete(session, ids),
      requestLayerDelete: layerId => requestLayerDelete(session, layerId),
      requestShapeReplace: (ids, replace) => requestShapeReplace(session, ids, replace),
      requestPointDelete: (...node) => requestPointDelete(session, ...node),
    }),
    [inputs, panel, session],
  )
  return (
    <EditorSessionContext value={value}>
      <EditorScreenContext value={screen}>
        <HostReports inputs={inputs} session={session} />
        <div className={styles.editor}>
          <PropertiesSidebar />
          <MapArea />
          <OverlaysSidebar />
        </div>
        <DeleteQuestion />
      </EditorScreenContext>
    </EditorSessionContext>
  )
}

/** A run of nudges ends with a pause, or with whatever else is done. */
function useEditorKeys({ session, gestures }: EditorSessionValue, reports: EditReports) {
  useEffect(() => {
    const press = editorKeys(
      session,
      () => gestures.metresPerPixel(),
      () => reports.continueRun(nudgePauseMs),
    )
    const endRun = () => reports.endRun()
    // A key that carries the nudges on skips `endRun`; another key ends the run.
    const endRunByKey = (event: KeyboardEvent) => carriesNudgesOn(event) || endRun()
    // This listener runs in the capture phase, before `press`, so the old run is closed before the
    // new key does its work.
    window.addEventListener('keydown', endRunByKey, true)
    window.addEventListener('keydown', press)
    const others = ['pointerdown', 'blur', 'beforeunload']
    // Capturing reaches these events even if an element below stops them, and it also catches a
    // `blur` inside the page, which does not bubble.
    for (const name of others) window.addEventListener(name, endRun, true)
    // The capture flag must match the one used for adding, or the listener would stay.
    return () => {
      window.removeEventListener('keydown', endRunByKey, true)
      window.removeEventListener('keydown', press)
      for (const name of others) window.removeEventListener(name, endRun, true)
    }
  }, [session, gestures, reports])
}

/** Takes in the host's document and pick, and reports the edits. */
function useHostDocument(
  session: EditorSession,
  { document, drawSurface, layerPick }: EditorBodyInputs,
) {
  const { dispatch } = session.editor
  const [reports] = useState(() => new EditReports(session.editor, session.inputs.get))
  useEffect(() => reports.start(), [reports])
  // Runs when the host's surface changes, not when another one is chosen in the editor, so that
  // choice holds until the host gives a new value.
  useEffect(() => {
    if (drawSurface) dispatch({ type: 'SET_SURFACE', surface: drawSurface })
  }, [dispatch, drawSurface])
  // A layout effect, so that the new document is in the store before the browser paints.
  useLayoutEffect(() => {
    if (document) reports.replaceDocument(document)
  }, [reports, document])
  // Reduced to a plain value, so that a new `layerPick` object with the same key does not clear
  // the selection again. The title serves when there is no key.
  const pick = layerPick ? (layerPick.key ?? layerPick.title) : null
  useEffect(() => {
    if (pick !== null) dispatch({ type: 'CLEAR_SELECTION' })
  }, [dispatch, pick])
  return reports
}

/** Groups that the host brings later are shown as they say, once. */
function useNewGroups({ visibility }: EditorSession, { document, stepGroups }: EditorBodyInputs) {
  // A mutable record that is never set as state, so writing to it causes no render. What the host
  // gives at mount counts as known.
  const [known] = useState(() => ({
    document,
    steps: new Set(stepGroups?.map(({ id }) => id)),
  }))
  useLayoutEffect(() => {
    const shown = showNewGroups(visibility.get(), known.document, document)
    // Only the latest document is remembered. If greens are missing from one document and return
    // in the next, they count as new and are shown again.
    known.document = document
    if (shown !== visibility.get()) visibility.set(shown)
  }, [visibility, known, document])
  useLayoutEffect(() => {
    if (!stepGroups) return
    const shown = showNewSteps(visibility.get(), known.steps, stepGroups)
    // Must follow `showNewSteps`, which would otherwise find nothing new. Ids are only ever added,
    // and those with `shown: false` too: a step that goes and returns, or turns to `shown: true`
    // later, is not opened by this.
    for (const { id } of stepGroups) known.steps.add(id)
    if (shown !== visibility.get()) visibility.set(shown)
  }, [visibility, known, stepGroups])
}

/** Tells the host what is selected, which tool is active and what is shown. */
function HostReports({ inputs, session }: { inputs: EditorBodyInputs; session: EditorSession }) {
  const { drawKinds } = inputs
  const { dispatch } = session.editor
  const selection = useEditorState(state => state.selection)
  const tool = useEditorState(state => state.activeTool)
  const surface = useEditorState(state => state.selectedSurface)
  const kind = currentDrawKind(drawKinds, useStoreValue(session.drawing))
  const { steps } = useStoreValue(session.visibility)

  // Before the next press, which would draw the surface of the kind before.
  useLayoutEffect(() => {
    // The comparison ends the cycle: the dispatch changes `surface`, and the next run finds both
    // equal.
    if (kind && kind.surface !== surface) dispatch({ type: 'SET_SURFACE', surface: kind.surface })
  }, [dispatch, kind, surface])

  // The getter is kept rather than the callbacks, so each report calls the one in the session at
  // that moment, and a new callback alone does not repeat a report.
  const host = session.inputs.get
  useLayoutEffect(() => {
    const node =
      selection.type === 'point'
        ? { featureId: selection.featureId, pointIndex: selection.pointIndex }
        : null
    host().onSelectionChange?.(selectedIds(selection), node)
  }, [host, selection])
  // The kind matters only while the `spline` tool is active. With another tool it is null, so a
  // change of kind then reports nothing.
  const drawn = tool === 'spline' ? kind : null
  useLayoutEffect(() => host().onToolChange?.(tool, drawn), [host, tool, drawn])
  // The set is compared by identity, so hiding a single shape, which keeps the same set, is not
  // reported.
  useEffect(() => host().onShownStepsChange?.(steps), [host, steps])
  return null
}
