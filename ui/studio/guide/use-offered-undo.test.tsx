// @vitest-environment happy-dom
import { useState } from 'react'
import { expect, test } from 'vitest'
import { openScreen } from '../../kit/test-screen'
import type { StepUndo } from '../step-body-props'
import { useOfferedUndo } from './use-offered-undo'

const nothing = () => {}

function Step({ can, onUndoChange }: { can: boolean; onUndoChange(undo: StepUndo | null): void }) {
  useOfferedUndo(onUndoChange, { can, canRedo: false, undo: nothing, redo: nothing })
  return null
}

function Guide({ open }: { open: 'layout' | 'look' | null }) {
  const [undo, setUndo] = useState<StepUndo | null>(null)
  return (
    <>
      <output>{undo ? `can undo: ${undo.can}` : 'none'}</output>
      {open && <Step key={open} can={open === 'layout'} onUndoChange={setUndo} />}
    </>
  )
}

test('the undo is that of the open step, however one step follows the other', async () => {
  const screen = await openScreen(<Guide open="look" />)
  await screen.show(<Guide open="layout" />)
  expect(screen.text()).toBe('can undo: true')
  await screen.show(<Guide open={null} />)
  expect(screen.text()).toBe('none')
})
