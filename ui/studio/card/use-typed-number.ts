import { useState } from 'react'
import type { CardValue } from '../../../course/draft/changes/draft-change'
import { isNoNumber, parseCardNumber } from './record-cells'

/**
 * Keeps the text of a number as it was typed ("72." on the way to "72.5") for as long as the cell
 * holds what the text says.
 */
export function useTypedNumber(cell: string, held: CardValue, fits: (number: number) => boolean) {
  type Typed = { cell: string; text: string; value: CardValue; before: CardValue }
  const [typed, setTyped] = useState<Typed | null>(null)
  const isKept = typed?.cell === cell && typed.value === held
  const text = isKept ? typed.text : null
  return {
    text,
    isWrong: isNoNumber(text, fits),
    /**
     * What the cell is to hold now. Until there is a number that fits, that is what it held before the typing: 400 is
     * typed by way of 40.
     */
    type(text: string, stored = (number: number) => number): CardValue {
      const before = isKept ? typed.before : held
      const number = parseCardNumber(text)
      const value = isNoNumber(text, fits) ? before : number === null ? null : stored(number)
      setTyped({ cell, text, value, before })
      return value
    },
    /** Empty text gives way to what the cell shows without it. After any other, the next typing is a new one. */
    leave: () => isKept && setTyped(typed.text.trim() ? { ...typed, before: held } : null),
  }
}
