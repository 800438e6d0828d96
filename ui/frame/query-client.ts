import { MutationCache, QueryCache, QueryClient } from '@tanstack/react-query'
import { showToast } from '../kit/toast'

/** The page's one cache of what the server said. A call with `quiet` in its meta shows no toast. */
export const queryClient = new QueryClient({
  queryCache: new QueryCache({
    onError: (error, query) => reportFailure(error, query.meta),
  }),
  mutationCache: new MutationCache({
    onError: (error, _variables, _result, mutation) => reportFailure(error, mutation.meta),
  }),
  defaultOptions: {
    queries: {
      staleTime: 30_000,
      retry: (failures, error) =>
        failures < 1 && (error as { status?: number } | null)?.status !== 401,
      // A browser that believes it is offline may still reach a server on this machine,
      // and a paused request would never show its failure.
      networkMode: 'always',
    },
    mutations: { networkMode: 'always' },
  },
})

queryClient.setQueryDefaults(['courses', 'detail'], { refetchOnWindowFocus: false })

function reportFailure(error: unknown, meta: Record<string, unknown> | undefined) {
  if (meta?.quiet) return
  showToast(error instanceof Error ? error.message : 'An unexpected error occurred')
}
