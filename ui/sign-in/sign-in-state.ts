import { useLocation } from 'react-router'

/** What the sign-in pages hand to each other with a navigation. */
export type SignInState = {
  /** The address to return to after signing in. */
  from?: string
  email?: string
  /** The page that asked for a reset link. */
  back?: string
}

export function useSignInState(): SignInState {
  return (useLocation().state as SignInState | null) ?? {}
}

export const useReturnPlace = () => useSignInState().from ?? '/app/play'
