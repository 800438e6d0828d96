// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test } from 'vitest'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { DraftContext } from '../../draft/use-draft'
import { openScreen } from '../../kit/test-screen'
import { useUndoAtStep } from './use-undo-at-step'

let latest: ReturnType<typeof useUndoAtStep>

function Header({ stepId }: { stepId: string }) {
  latest = useUndoAtStep(stepId)
  return null
}

test('undo is about what the open step edits, however one step follows the other', async () => {
  const { operations, source } = newCourseDraft()
  const at = (stepId: string) => (
    <DraftContext value={source}>
      <Header stepId={stepId} />
    </DraftContext>
  )
  const look = (value: string) => act(() => operations.setLook([['ground', { value, from: null }]]))

  const screen = await openScreen(at('look'))
  await look('desert')
  expect(latest.canUndo).toBe(true)
  await screen.show(at('terrain'))
  expect(latest.canUndo).toBe(false)
  await screen.show(at('look'))
  await act(() => latest.undo())
  expect(source.read().look.size).toBe(0)
  await screen.show(at('club'))
  await screen.show(at('look'))
  await act(() => latest.redo())
  expect(source.read().look.get('ground')?.value).toBe('desert')
  await screen.close()
})
