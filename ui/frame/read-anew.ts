import type { QueryClient, QueryKey } from '@tanstack/react-query'

/**
 * Reads again what a write has changed. That includes a first read which is still on its way: it may know
 * nothing of the write yet, and would pass for a fresh one.
 */
export function readAnew(cache: QueryClient, queryKey: QueryKey): Promise<void> {
  void cache.cancelQueries({ queryKey, type: 'active' }, { silent: true })
  return cache.invalidateQueries({ queryKey })
}
