import { useState } from 'react'

/**
 * Keeps the text of a number as it was typed ("72." on the way to "72.5") for as long as the cell
 * holds what the text says.
 */
export function useTypedText(cell: string, held: unknown) {
  const [typed, setTyped] = useState<{ cell: string; text: string; value: unknown } | null>(null)
  const isKept = typed?.cell === cell && (typed.value ?? null) === (held ?? null)
  return {
    text: isKept ? typed.text : null,
    keep: (text: string, value: unknown) => setTyped({ cell, text, value }),
    /** Empty text gives way to what the cell shows without it. */
    leave: () => isKept && typed.text.trim() === '' && setTyped(null),
  }
}
