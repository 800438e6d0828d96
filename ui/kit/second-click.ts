import type { MouseEvent } from 'react'

/**
 * Takes a double click for one press. The second click would take the first back, or land on the button that has
 * come in its place: it would remove the next row, too, or answer a "really?" at once.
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

/** For the button of a form that stays: the second click would send it again. */
export const preventDoubleSubmit = (event: MouseEvent) => {
  if (event.detail > 1) event.preventDefault()
}
