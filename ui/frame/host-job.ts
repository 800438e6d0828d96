type HostJob<Progress, Result> = {
  start: () => Promise<Result>
  /** Stops the host's work; `start` then resolves or fails as the host says. */
  cancel?: () => Promise<unknown> | undefined
  /** How the host tells of the work, such as `bridge.onTerrainProgress`. */
  listen?: (listener: (progress: Progress) => void) => () => void
  onProgress?: (progress: Progress) => void
  /** Aborted by whoever leaves the page or presses Cancel. */
  signal?: AbortSignal
}

/** Follows a long piece of the host's work, and stops listening to it whichever way it ends. */
export async function runHostJob<Progress, Result>({
  start,
  cancel,
  listen,
  onProgress,
  signal,
}: HostJob<Progress, Result>): Promise<Result> {
  signal?.throwIfAborted()
  const unsubscribe = onProgress && listen?.(onProgress)
  // The work ends by itself if the host could not be told.
  const stop = () => void cancel?.()?.catch(() => {})
  signal?.addEventListener('abort', stop, { once: true })
  try {
    return await start()
  } finally {
    signal?.removeEventListener('abort', stop)
    unsubscribe?.()
  }
}
