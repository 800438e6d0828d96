import { useCallback, useState } from 'react'
import type { LayerLook } from './align-document'
import { alignLayerDefaults } from './align-looks'

export type LayerLooks = ReturnType<typeof useLayerLooks>

/** How each layer is shown, and the one that a drag on the map moves. */
export function useLayerLooks() {
  const [looks, setLooks] = useState<ReadonlyMap<string, LayerLook>>(new Map())
  const [unlocked, setUnlocked] = useState<string | null>(null)
  const lookOf = useCallback(
    (id: string): LayerLook =>
      looks.get(id) ??
      alignLayerDefaults[id as keyof typeof alignLayerDefaults] ??
      alignLayerDefaults.picture,
    [looks],
  )
  const setLook = (id: string, look: LayerLook) => setLooks(before => new Map(before).set(id, look))
  return { lookOf, setLook, unlocked, setUnlocked }
}
