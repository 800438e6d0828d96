// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from '../kit/test-screen'
import type { EditorBodyInputs } from './editor-inputs'
import { type EditorScreen, EditorScreenContext } from './editor-screen'
import { createEditorSession, type EditorSession } from './editor-session'
import { EditorSessionContext, type EditorSessionValue } from './editor-session-context'
import { SplineEditorProvider, useSplineEditor } from './editor-store'
import { selectedIds } from './reducer/reducer-parts'
import { selectAll } from './select-all'
import { canvasAssets, layer, shape } from './shapes.fixture'
import { StepShapes } from './step-shapes'

const names = ['Green', 'Pond', 'Penalty area', 'Bunker']
const features = names.map(name => shape(name))
const inputs: EditorBodyInputs = {
  shapeList: { ids: names, titles: new Map(names.map(name => [name, name])), onRename() {} },
}
let session: EditorSession

function List() {
  const editor = useSplineEditor()
  const [made] = useState(() => createEditorSession(editor, inputs))
  session = made
  return (
    <EditorSessionContext value={{ session } as EditorSessionValue}>
      <EditorScreenContext value={{ inputs } as EditorScreen}>
        <StepShapes />
      </EditorScreenContext>
    </EditorSessionContext>
  )
}

test('a press on a locked shape selects nothing, and hidden shapes are not among all until one is looked for', async () => {
  const { button, click, find } = await openScreen(
    <SplineEditorProvider assets={canvasAssets()} canvasSize={1000}>
      <List />
    </SplineEditorProvider>,
  )
  const { dispatch, getState } = session.editor
  const lockedFeatureIds = ['Penalty area']
  const layers = [layer('golf', ...names)]
  await act(async () => dispatch({ type: 'REPLACE_DOCUMENT', features, layers, lockedFeatureIds }))
  const selected = () => selectedIds(getState().selection)

  await click(button('Green'))
  expect(selected()).toEqual(['Green'])
  await click(button('Penalty area'))
  expect(selected()).toEqual([])

  await click(find('[aria-label="Show Pond"]'))
  await act(async () => selectAll(session))
  expect(selected()).toEqual(['Green', 'Bunker'])
  await click(button('Pond'))
  expect(session.visibility.get().hidden.size).toBe(0)
})
