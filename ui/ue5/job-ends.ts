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

type Answer<Kind extends HostJobKind> = Promise<HostJobAnswers[Kind]>

/**
 * React Query matches keys by their beginning, so ['local-course-versions'] also reaches the
 * entries that have a project id behind it. The refetches aren't awaited: the toast and the caller
 * don't depend on them.
 */
function makeStale(cache: QueryClient, keys: readonly QueryKey[]) {
  for (const queryKey of keys) void cache.invalidateQueries({ queryKey })
}

export async function tellExportEnd(
  answer: Answer<'export'>,
  cache: QueryClient,
  { subject }: { subject?: string },
): Promise<Ue5ExportResult> {
  // A rejection becomes a result with ok false, so the toast, the refresh and the return value
  // below take one path for both kinds of failure.
  const end: Ue5ExportResult = await answer.catch(error => ({
    ok: false,
    error: failureText(error, 'Export failed'),
  }))
  // Cancelled is asked first, so that an ended export isn't told as a failure for want of ok.
  if (end.cancelled) showToast('Export cancelled', 'info')
  else if (end.ok) showToast(`Exported ${subject} — ready to publish`, 'success')
  else showToast(briefMessage(end.error || 'Export failed'))
  const { exports, testInstalls, localVersions } = ue5Keys
  // Runs after success, failure and cancellation alike.
  makeStale(cache, [['courses', 'detail'], exports, testInstalls, localVersions])
  return end
}

export async function tellDuplicateEnd(answer: Answer<'duplicate'>, cache: QueryClient) {
  try {
    await answer
    showToast('Duplicated copy', 'success')
  } catch (error) {
    // A cancelled copy arrives as a rejection, known only by this exact text. With other wording
    // from the host it would be shown as a failure.
    const isCancelled = failureText(error, '') === 'duplicate failed: cancelled'
    if (isCancelled) showToast('Duplicate cancelled', 'info')
    else showFailure(error, 'Could not duplicate copy')
  }
  makeStale(cache, [ue5Keys.localVersions])
}

export async function tellRestoreEnd(answer: Answer<'restore'>, cache: QueryClient) {
  try {
    await answer
    showToast('Restored plugin source locally', 'success')
  } catch (error) {
    showFailure(error, 'Could not download plugin source')
  }
  makeStale(cache, [ue5Keys.localVersions])
}

/**
 * The title comes with the answer itself; where it is empty the toast reads "Published course".
 */
export async function tellPublishEnd(answer: Answer<'publish'>, cache: QueryClient) {
  try {
    const { courseTitle } = await answer
    showToast(`Published ${courseTitle || 'course'}`, 'success')
  } catch (error) {
    showFailure(error, 'Publish failed')
  }
  // Also after a failure: the version may be there, and only the answer lost.
  makeStale(cache, [...staleAfterPublishing, ue5Keys.exports, ue5Keys.testInstalls])
}

/** Only where the page has gone that would have brought the assets over. */
export async function tellAssetExportEnd(answer: Answer<'assetExport'>) {
  // Only a resolved answer is told here; a rejection goes on to the caller.
  const { ok, cancelled, error } = await answer
  if (cancelled) showToast('Export cancelled', 'info')
  else if (ok) {
    showToast(
      "Your UE5 assets are exported. Bring them over on the course's Convert step.",
      'success',
    )
  } else showToast(briefMessage(error || 'The export of your UE5 assets failed'))
}

export async function tellProjectSyncEnd(answer: Answer<'projectSync'>) {
  try {
    // An answer with ok false or cancelled doesn't reject by itself. requireSynced throws for it,
    // so the catch below tells these ends along with real rejections.
    requireSynced(await answer)
    showToast('The Plotwright project is up to date', 'success')
  } catch (error) {
    showFailure(error, 'Project download failed.')
  }
}

export const tellRebuildEnd = (answer: Answer<'upgradeRebuild'>) =>
  tellOutcomes(answer, counted => `Rebuild done: ${counted} ready for review`)

export const tellUpgradePublishEnd = (answer: Answer<'upgradePublish'>) =>
  tellOutcomes(answer, counted => `Publish done: ${counted} published`)

/**
 * Shared end of both upgrade stages, which differ only in their sentence. A run resolves even when
 * courses in it failed, so the tone depends on the count: outcomes with ok true and false give
 * "1/2" as an error, two good ones "2/2" as a success.
 */
async function tellOutcomes(
  answer: Answer<'upgradeRebuild' | 'upgradePublish'>,
  words: (counted: string) => string,
) {
  try {
    const { outcomes } = await answer
    const good = outcomes.filter(({ ok }) => ok).length
    const isGood = good === outcomes.length
    showToast(words(`${good}/${outcomes.length}`), isGood ? 'success' : 'error')
  } catch (error) {
    showFailure(error, 'An unexpected error occurred')
  }
}
