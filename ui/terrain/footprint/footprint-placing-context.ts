import { createContext, useContext } from 'react'

/** What the studio lets a page of its steps do. */
export type FootprintPlacing = {
  /** Goes on to the next step. */
  done(): void
  /** Keeps the step from being finished, for the given reason; null frees it. */
  block(reason: string | null): void
}

export const FootprintPlacingContext = createContext<FootprintPlacing | null>(null)

export const useFootprintPlacing = () => useContext(FootprintPlacingContext)
