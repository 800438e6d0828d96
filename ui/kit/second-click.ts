import type { MouseEvent } from 'react'

/**
 * For buttons in whose place another one comes. The second click of a double click lands on that: it
 * would remove the next row, too, or answer a "really?" at once.
 */
export const onFirstClick =
  (act: () => void) =>
  ({ detail }: MouseEvent) => {
    if (detail <= 1) act()
  }

/** For rows that can be had back: whoever clicks a third time means to remove one more. */
export const onRemoveClick =
  (act: () => void) =>
  ({ detail }: MouseEvent) => {
    if (detail !== 2) act()
  }
