import { MutationCache, QueryCache, QueryClient } from '@tanstack/react-query'
import { failureText, showFailure } from './failure-text'
import { isLoginRefused } from './password-needed'
import { serverRefetchInterval } from './refetch-intervals'

/** What the player was told of the reads that fail, until they succeed or are opened anew. */
const toldFailures = new WeakMap<object, string>()

/** The page's one cache of what the server said. A call with `quiet` in its meta shows no toast. */
export const queryClient = new QueryClient({
  queryCache: new QueryCache({
    onSuccess: (_data, query) => toldFailures.delete(query),
    onError(error, query) {
      const text = failureText(error, '')
      // Reads are repeated in the background, and the player knows already.
      if (toldFailures.get(query) === text) return
      toldFailures.set(query, text)
      reportFailure(error, query.meta)
    },
  }),
  mutationCache: new MutationCache({
    onError: (error, _variables, _result, mutation) => reportFailure(error, mutation.meta),
  }),
  defaultOptions: {
    queries: {
      staleTime: 30_000,
      retry: (failures, error) => failures < 1 && !isLoginRefused(error),
      // A browser that believes it is offline may still reach a server on this machine,
      // and a paused request would never show its failure.
      networkMode: 'always',
      // Off by itself in that mode: a page whose reads failed would stay as it is.
      refetchOnReconnect: true,
      // A server that was away comes back without the browser noticing.
      refetchInterval: serverRefetchInterval,
    },
    mutations: { networkMode: 'always' },
  },
})

queryClient.getQueryCache().subscribe(({ type, query }) => {
  if (type === 'observerAdded') toldFailures.delete(query)
})

queryClient.setQueryDefaults(['courses', 'detail'], { refetchOnWindowFocus: false })
// Whoever comes back from a long look at a round finds them as they were.
queryClient.setQueryDefaults(['stats'], { gcTime: 3_600_000 })

// A game on another screen never hides this window: the player comes back to it by its focus alone,
// maybe seconds after the last look.
addEventListener('focus', () => {
  for (const played of ['stats', 'tournaments', 'challenges']) {
    // A window that was hidden as well has just begun to read them.
    void queryClient.invalidateQueries({ queryKey: [played] }, { cancelRefetch: false })
  }
})

function reportFailure(error: unknown, meta: Record<string, unknown> | undefined) {
  if (meta?.quiet) return
  // A page reads many things at once, also after a write that failed, and one reason fails them all.
  showFailure(error, 'An unexpected error occurred', { onlyOnce: true })
}
