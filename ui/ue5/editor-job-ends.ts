/** How the editor's jobs have ended: the words for the player, and what is stale then. */
import type { QueryClient, QueryKey } from '@tanstack/react-query'
import type { HostJobAnswers, HostJobKind } from '../../bridge/types/host-job'
import type { Ue5ExportResult } from '../../bridge/types/ue5'
import { failureText, showFailure } from '../frame/failure-text'
import { showToast } from '../kit/toast'
import { briefMessage } from './course/export-job'
import { staleAfterPublishing } from './course/stale-after-publishing'
import { requireSynced } from './ensure-plotwright-project'
import { ue5Keys } from './ue5-queries'

/**
 * The end functions take the promise itself, not its value, so that they can report a rejection as
 * well.
 */
type Answer<Kind extends HostJobKind> = Promise<HostJobAnswers[Kind]>

/**
 * Keys match by prefix: ue5Keys.exports also reaches the list of each single course, whose key
 * adds the project id. The refetches aren't waited for.
 */
function makeStale(cache: QueryClient, keys: readonly QueryKey[]) {
  for (const queryKey of keys) void cache.invalidateQueries({ queryKey })
}

/**
 * Marks the reads stale however the export ended, because showExported turns a rejection into a
 * result and so always gets this far.
 */
export async function showExportEnd(
  answer: Answer<'export'>,
  cache: QueryClient,
  { subject }: { subject?: string },
): Promise<Ue5ExportResult> {
  const end = await showExported(answer, `Exported ${subject} — ready to publish`)
  const { exports, testInstalls, localVersions } = ue5Keys
  makeStale(cache, [['courses', 'detail'], exports, testInstalls, localVersions])
  return end
}

/** For a player who has left the page that would bring the assets over. */
export const showAssetExportEnd = (answer: Answer<'assetExport'>) =>
  showExported(answer, 'Your UE5 assets are exported — bring them over on the Convert step')

async function showExported(answer: Promise<Ue5ExportResult>, words: string) {
  const failed = 'Export failed'
  // A rejected job becomes the same kind of result as one that reports its own failure, so the
  // caller has a single shape to handle.
  const end = await answer.catch(error => ({ ok: false, error: failureText(error, failed) }))
  const { ok, cancelled, error }: Ue5ExportResult = end
  // Each visit of a page that has followed the export hears of it.
  const once = { onlyOnce: true }
  // Cancelled is tested first, because a cancelled export also has ok false and would otherwise be
  // shown as an error.
  if (cancelled) showToast('Export cancelled', 'info', once)
  else if (ok) showToast(words, 'success', once)
  else showToast(briefMessage(error || failed), 'error', once)
  return end
}

export async function showDuplicateEnd(answer: Answer<'duplicate'>, cache: QueryClient) {
  try {
    await answer
    showToast('Duplicated copy', 'success')
  } catch (error) {
    // A cancelled duplicate arrives as a rejection and is known only by this exact text. If the
    // host words it differently, the player sees an error instead of the quiet notice.
    const isCancelled = failureText(error, '') === 'duplicate failed: cancelled'
    if (isCancelled) showToast('Duplicate cancelled', 'info')
    else showFailure(error, 'Could not duplicate copy')
  }
  // Runs after success, failure and cancelling alike, so the list is read again in each case.
  makeStale(cache, [ue5Keys.localVersions])
}

export async function showRestoreEnd(answer: Answer<'restore'>, cache: QueryClient) {
  try {
    await answer
    showToast('Restored plugin source locally', 'success')
  } catch (error) {
    showFailure(error, 'Could not download plugin source')
  }
  makeStale(cache, [ue5Keys.localVersions])
}

export async function showPublishEnd(answer: Answer<'publish'>, cache: QueryClient) {
  try {
    const { courseTitle } = await answer
    showToast(`Published ${courseTitle || 'course'}`, 'success')
  } catch (error) {
    showFailure(error, 'Publish failed')
  }
  // Also after a failure: the version may be there, and only the answer lost.
  makeStale(cache, [...staleAfterPublishing, ue5Keys.exports, ue5Keys.testInstalls])
}

export async function showProjectSyncEnd(answer: Answer<'projectSync'>) {
  try {
    // Stands before the success toast, so that an answer it throws on is reported as a failure by
    // the catch.
    requireSynced(await answer)
    showToast('The Plotwright project is up to date', 'success')
  } catch (error) {
    showFailure(error, 'Project download failed.')
  }
}

export const unexpectedError = 'An unexpected error occurred'

export const showRebuildEnd = (answer: Answer<'upgradeRebuild'>) =>
  showOutcomes(answer, counted => `Rebuild done: ${counted} ready for review`)

export const showUpgradePublishEnd = (answer: Answer<'upgradePublish'>) =>
  showOutcomes(answer, counted => `Publish done: ${counted} published`)

/**
 * The job can succeed as a whole while single courses fail. With 3 good outcomes of 4, a rebuild
 * says "Rebuild done: 3/4 ready for review" in the error tone; only a full count gets the success
 * tone. An empty list gives 0/0 and counts as success.
 */
async function showOutcomes(
  answer: Answer<'upgradeRebuild' | 'upgradePublish'>,
  words: (counted: string) => string,
) {
  try {
    const { outcomes } = await answer
    const good = outcomes.filter(({ ok }) => ok).length
    const isGood = good === outcomes.length
    showToast(words(`${good}/${outcomes.length}`), isGood ? 'success' : 'error')
  } catch (error) {
    // Only for a job that rejected as a whole, when there are no outcomes to count.
    showFailure(error, unexpectedError)
  }
}
