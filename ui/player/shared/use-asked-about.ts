import { useCallback, useState } from 'react'

/**
 * What a dialog is open for. Work that ends late closes only its own dialog: the
 * player may have cancelled that one and opened the next.
 */
export function useAskedAbout<Item extends { id: string }>() {
  const [item, ask] = useState<Item | null>(null)
  const close = useCallback(
    (id?: string) => ask(open => (id === undefined || open?.id === id ? null : open)),
    [],
  )
  return [item, ask, close] as const
}
