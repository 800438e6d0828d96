import { useState } from 'react'

/**
 * Keeps the text of a number as it was typed ("72." on the way to "72.5") for as long as the cell
 * holds what the text says.
 */
export function useTypedText<Value>(cell: string, held: Value) {
  type Typed = { cell: string; text: string; value: Value; before: Value }
  const [typed, setTyped] = useState<Typed | null>(null)
  const isKept = typed?.cell === cell && (typed.value ?? null) === (held ?? null)
  /** What the cell held when the typing began. */
  const before = isKept ? typed.before : held
  return {
    text: isKept ? typed.text : null,
    before,
    keep: (text: string, value: Value) => setTyped({ cell, text, value, before }),
    /** Empty text gives way to what the cell shows without it. */
    leave: () => isKept && setTyped(typed.text.trim() === '' ? null : { ...typed, before: held }),
  }
}
