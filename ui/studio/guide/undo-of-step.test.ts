import { expect, test, vi } from 'vitest'
import { undoOfStep } from './undo-of-step'

test('undo and redo reach the step in front before the page knows of anything to undo', () => {
  const nothingYet = () => ({ canUndo: false, canRedo: false, undo: vi.fn(), redo: vi.fn() })
  const map = nothingYet()
  const { canUndo: can, ...step } = nothingYet()
  const sources = { map, step: { can, ...step } }
  const owners = {
    terrain: step,
    layout: step,
    look: step,
    scorecard: step,
    unrealExport: map,
  }
  for (const [stepId, owner] of Object.entries(owners)) {
    vi.clearAllMocks()
    const { undo, redo } = undoOfStep(stepId, sources)
    undo()
    redo()
    expect([owner.undo.mock.calls, owner.redo.mock.calls], stepId).toEqual([[[]], [[]]])
  }
  // The map's edits are not those of a step that has yet to say what it can undo.
  undoOfStep('layout', { ...sources, step: null }).undo()
  expect(map.undo).toHaveBeenCalledTimes(1)
})
