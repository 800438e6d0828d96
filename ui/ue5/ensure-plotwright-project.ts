import type { SyncResult } from '../../bridge/types/sync'
import { currentApiAuth, withLogin } from '../frame/api-auth'
import { getBridge } from '../frame/bridge'
import { runHostJob } from '../frame/host-job'
import { currentPlayerId } from '../frame/password-needed'

/** An update can wait for another day; the player's work can't wait for a silent server. */
const longestCheckMs = 30_000

/** Installs or updates the editor project where needed. Fails with a sentence for the player. */
export async function ensurePlotwrightProject(
  report?: (line: string) => void,
  signal?: AbortSignal,
): Promise<void> {
  const bridge = getBridge()
  if (!bridge) throw new Error('The Plotwright project can only be set up in the desktop app.')
  const { installed } = await bridge.getInstallState()
  const auth = currentApiAuth()
  // An installed project stays usable when nobody can say whether there is a newer one.
  const hasUpdate =
    auth !== null &&
    (await Promise.race([
      bridge.checkForUpdate(auth).then(
        check => check.hasUpdate,
        () => false,
      ),
      new Promise<false>(resolve => setTimeout(resolve, longestCheckMs, false)),
    ]))
  signal?.throwIfAborted()
  if (installed && !hasUpdate) return
  if (!currentPlayerId()) throw new Error('Sign in to download the Plotwright project.')

  report?.(
    installed
      ? 'Updating the Plotwright project'
      : 'Downloading the Plotwright project — a one-time download of several GB',
  )
  await withLogin(async auth => {
    const synced = await runHostJob({
      start: () => bridge.syncProject(auth),
      isSame: ({ kind }) => kind === 'projectSync',
      cancel: () => bridge.cancelSync(),
      listen: bridge.onSyncProgress,
      onProgress: ({ message }) => message && report?.(`Plotwright: ${message}`),
      signal,
    })
    signal?.throwIfAborted()
    requireSynced(synced)
  })
}

export function requireSynced({ ok, cancelled, error, code }: SyncResult) {
  if (cancelled) throw new Error('The Plotwright download was cancelled.')
  if (!ok) throw Object.assign(new Error(error || 'Project download failed.'), code && { code })
}
