import { expect, test } from 'vitest'
import { createEditReturns } from './edit-returns'

test('the editor gets its shapes again when an edit was undone before the map had it', () => {
  const returns = createEditReturns()
  const stored = {}
  expect(returns.mustReturn(stored, true)).toBe(false)

  returns.markEditorAhead()
  expect(returns.mustReturn(stored, false)).toBe(false)
  expect(returns.mustReturn(stored, true)).toBe(true)
  expect(returns.mustReturn({ ...stored }, true)).toBe(false)

  // The first of two edits is built, and the second one undone meanwhile.
  const first = {}
  returns.markEditorAhead()
  returns.mustReturn(first, false)
  expect(returns.mustReturn(first, true)).toBe(true)

  returns.markEditorAhead()
  returns.mustReturn(first, false)
  expect(returns.mustReturn({}, true)).toBe(false)
})
