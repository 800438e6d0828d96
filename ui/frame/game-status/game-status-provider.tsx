import type { ReactNode } from 'react'

export function GameStatusProvider({ children }: { children: ReactNode }) {
  return children
}
