/** What the studio shows of its link with the running game. */
import { failureText } from '../../frame/failure-text'
import { createValueStore } from '../../frame/value-store'
import type { AppliedState, OpeningProgress } from './opening-progress'

export type LinkState = {
  /** The game has the course open. */
  standing: boolean
  opening: boolean
  /** What the opening does now, in a few words. */
  step: string | null
  error: string | null
  errorDetail: string | null
  progress: OpeningProgress | null
  applied: AppliedState | null
}

export function createLinkState() {
  const store = createValueStore<LinkState>({
    standing: false,
    opening: false,
    step: null,
    error: null,
    errorDetail: null,
    progress: null,
    applied: null,
  })
  const patch = (fields: Partial<LinkState>) => {
    const state = store.get()
    const isNew = Object.entries(fields).some(
      ([name, value]) => state[name as keyof LinkState] !== value,
    )
    if (isNew) store.set({ ...state, ...fields })
  }
  return {
    ...store,
    patch,
    /** What a write says that ends after the game has closed the course concerns nobody. */
    setError(error: string | null) {
      if (store.get().standing) patch({ error, errorDetail: error })
    },
  }
}

export type LinkStateStore = ReturnType<typeof createLinkState>

export const messageOf = (error: unknown) => failureText(error, String(error))
