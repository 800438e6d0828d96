/** The player's library in the page's cache, and what each change to it makes stale. */
import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import type { AssetList, CustomAsset } from '../../server/types/assets'
import { assetsApi } from '../frame/api/server'
import { useAuth } from '../frame/auth-provider'
import { getBridge } from '../frame/bridge'
import { useIsHere } from '../frame/use-is-here'
import { useSingleMutation } from '../frame/use-single-mutation'
import { showToast } from '../kit/toast'
import { type ConvertedUpload, uploadConvertedAsset } from './upload-converted-asset'
import { uploadPictureAsset } from './upload-picture'

type UserId = string | null

/**
 * React Query matches keys by their beginning, so invalidating this one reaches each set of ids
 * that was looked up.
 */
const resolvedKey = ['assets', 'resolved']

/**
 * All of these begin with 'assets', so invalidating `all` makes the inbox and the Blender status
 * stale along with the lists. The lists carry the user's id, which keeps one account from seeing
 * another's after a change of login.
 */
export const assetQueryKeys = {
  all: ['assets'],
  list: (userId: UserId) => ['assets', 'list', userId],
  images: (userId: UserId) => ['assets', 'images', userId],
  inbox: ['assets', 'inbox'],
  blender: ['assets', 'blender-addon'],
  // Expects ids that are already in lower case, sorted and without duplicates. In another order
  // the same ids would be a second entry and a second request.
  resolved: (ids: string[]) => [...resolvedKey, ids.join(',')],
  versions: (assetId: string) => ['assets', 'versions', assetId],
}

const minutes = (count: number) => count * 60_000

/**
 * Null while nobody is signed in, which also switches off the list queries.
 */
const useUserId = (): UserId => useAuth().authState?.user.id ?? null

export function useMyAssets() {
  const userId = useUserId()
  return useQuery({
    queryKey: assetQueryKeys.list(userId),
    queryFn: () => assetsApi.list(),
    enabled: userId !== null,
    staleTime: minutes(5),
  })
}

export function useImageAssets() {
  const userId = useUserId()
  return useQuery({
    queryKey: assetQueryKeys.images(userId),
    queryFn: () => assetsApi.list('image'),
    enabled: userId !== null,
    staleTime: minutes(5),
  })
}

/** Assets by their ids in lower case, whoever they belong to. */
export function useResolvedAssets(assetIds: readonly string[]) {
  // Brings equal requests to one form: ['B', 'a', 'b'] becomes ['a', 'b'].
  const ids = [...new Set(assetIds.map(id => id.toLowerCase()))].sort()
  return useQuery({
    queryKey: assetQueryKeys.resolved(ids),
    queryFn: async () => {
      const { items } = await assetsApi.resolve(ids)
      // Callers must look ids up in lower case, as the keys are. An id for which no item came back
      // has no entry.
      return new Map(items.map(asset => [asset.id.toLowerCase(), asset]))
    },
    enabled: ids.length > 0,
    staleTime: minutes(30),
  })
}

export function useAssetVersions(assetId: string, enabled: boolean) {
  return useQuery({
    queryKey: assetQueryKeys.versions(assetId),
    queryFn: async () => (await assetsApi.versions(assetId)).items,
    enabled,
    staleTime: minutes(1),
  })
}

/**
 * Read again every ten seconds besides the bridge's own notices. Without a bridge the query is
 * disabled, so the function that relies on one doesn't run.
 */
export function useAssetInbox() {
  const bridge = getBridge()
  return useQuery({
    queryKey: assetQueryKeys.inbox,
    queryFn: () => bridge!.listAssetInbox(),
    enabled: bridge !== null,
    staleTime: 1000,
    refetchInterval: 10_000,
  })
}

export function useBlenderAddonStatus() {
  const bridge = getBridge()
  return useQuery({
    queryKey: assetQueryKeys.blender,
    queryFn: () => bridge!.getBlenderAddonStatus(),
    enabled: bridge !== null,
    staleTime: minutes(1),
  })
}

/** Of what was cancelled, nobody wants to hear that it failed. */
export const quietOnce = (cancelled: AbortSignal) => ({
  // A getter, because the signal is usually aborted long after these options were built. A plain
  // value would stay false.
  get quiet() {
    return cancelled.aborted
  },
})

/** After a failed change: it may be made, and only the answer lost. */
const readAgain = (cache: QueryClient) => () =>
  void cache.invalidateQueries({ queryKey: assetQueryKeys.all })

export function useUploadConvertedAsset(cancelled: AbortSignal) {
  const cache = useQueryClient()
  const isHere = useIsHere()
  const userId = useUserId()
  return useSingleMutation({
    // It would hold the whole model.
    gcTime: 0,
    meta: quietOnce(cancelled),
    // The same signal ends the upload and silences its failure.
    mutationFn: (upload: ConvertedUpload) => uploadConvertedAsset({ ...upload, signal: cancelled }),
    onError: readAgain(cache),
    async onSuccess({ outcome: _, ...asset }) {
      if (!isHere.current) showToast(`${asset.name} is in your library.`, 'success')
      // The edit has to finish before the invalidation below. The other way round, changeList
      // would cancel the reread that had just begun.
      await changeList(cache, assetQueryKeys.list(userId), list => addAssetToList(list, asset))
      void cache.invalidateQueries({ queryKey: assetQueryKeys.all })
    },
  })
}

export function useUploadImageAsset() {
  const cache = useQueryClient()
  const userId = useUserId()
  return useSingleMutation({
    mutationKey: [...assetQueryKeys.images(userId), 'upload'],
    toast: ['Picture', 'added'],
    mutationFn: uploadPictureAsset,
    onError: readAgain(cache),
    // Only edits the cached list and asks for no reread, so adding a picture costs no second fetch
    // of the list. The outcome is taken off, as the list holds plain assets.
    onSuccess: ({ outcome: _, ...asset }) =>
      changeList(cache, assetQueryKeys.images(userId), list => addAssetToList(list, asset)),
  })
}

export function useRenameAsset() {
  const cache = useQueryClient()
  const userId = useUserId()
  return useSingleMutation({
    mutationFn: ({ id, name }: { id: string; name: string }) => assetsApi.rename(id, name),
    onError: readAgain(cache),
    async onSuccess({ asset }) {
      // Pictures and other assets are cached in separate lists, and the kind in the answer tells
      // which one to edit.
      const ownList = asset.kind === 'image' ? assetQueryKeys.images : assetQueryKeys.list
      await changeList(cache, ownList(userId), list => ({
        ...list,
        items: list.items.map(item => (item.id === asset.id ? asset : item)),
      }))
      // Looked-up assets carry the old name under keys that can't be told from the id alone, so
      // they are read again rather than edited.
      void cache.invalidateQueries({ queryKey: resolvedKey })
    },
  })
}

export function useMakeVersionCurrent() {
  const cache = useQueryClient()
  const userId = useUserId()
  return useSingleMutation({
    mutationFn: ({ id, versionId }: { id: string; versionId: string }) =>
      assetsApi.setCurrent(id, versionId),
    onError: readAgain(cache),
    async onSuccess({ asset }) {
      const list = assetQueryKeys.list(userId)
      await changeList(cache, list, assets => addAssetToList(assets, asset))
      // The list, the marks of which version is current and the looked-up assets all depend on
      // this choice.
      for (const queryKey of [list, assetQueryKeys.versions(asset.id), resolvedKey]) {
        void cache.invalidateQueries({ queryKey })
      }
    },
  })
}

export function useDeleteAsset() {
  const cache = useQueryClient()
  const userId = useUserId()
  return useSingleMutation({
    mutationFn: (id: string) => assetsApi.remove(id),
    onError: readAgain(cache),
    async onSuccess(_, id) {
      // Only the id is known here, not the kind, so both lists are tried. The one that doesn't
      // hold the asset comes back unchanged, usage included.
      for (const key of [assetQueryKeys.list(userId), assetQueryKeys.images(userId)]) {
        await changeList(cache, key, list => withoutAsset(list, id))
      }
    },
  })
}

/** After a file of the inbox was uploaded. */
export async function addUploadedAsset(
  cache: QueryClient,
  userId: UserId,
  asset: CustomAsset,
  isNewVersion: boolean,
): Promise<void> {
  const list = assetQueryKeys.list(userId)
  await changeList(cache, list, assets => addAssetToList(assets, asset))
  // A first upload has an id that nobody could have looked up before. A new version keeps its id,
  // so what was resolved for it is out of date.
  const stale = [list, assetQueryKeys.versions(asset.id), ...(isNewVersion ? [resolvedKey] : [])]
  for (const queryKey of stale) void cache.invalidateQueries({ queryKey })
}

function useInboxChange(change: (name: string) => Promise<void>) {
  const cache = useQueryClient()
  return useSingleMutation({
    mutationFn: change,
    onSuccess: () => cache.invalidateQueries({ queryKey: assetQueryKeys.inbox }),
  })
}

/**
 * Without a bridge this resolves without doing anything, and so counts as a success. The same
 * holds for dismissing.
 */
export const useRetryInboxFile = () =>
  useInboxChange(async name => getBridge()?.retryAssetInboxFile(name))

export const useDismissInboxFile = () =>
  useInboxChange(async name => getBridge()?.removeAssetInboxFile(name))

export function useInstallBlenderAddon() {
  const cache = useQueryClient()
  return useSingleMutation({
    mutationFn: () => getBridge()!.installBlenderAddon(),
    // Runs after a failure as well, since an install that failed may still have changed some of
    // the Blenders.
    onSettled: () => cache.invalidateQueries({ queryKey: assetQueryKeys.blender }),
  })
}

/** A list that is on its way was read before the change, and would undo it. */
async function changeList(
  cache: QueryClient,
  queryKey: unknown[],
  change: (list: AssetList) => AssetList,
): Promise<void> {
  // With nothing cached there is nothing to edit, and the first read will include the change.
  if (!cache.getQueryData(queryKey)) return
  await cache.cancelQueries({ queryKey })
  // The list is checked once more, because it may have left the cache during the wait above.
  cache.setQueryData<AssetList>(queryKey, list => list && change(list))
}

/** An asset that is in the list already is replaced, and counts once. */
export function addAssetToList(list: AssetList, asset: CustomAsset): AssetList {
  // Replaced in its place, with the usage left alone. Otherwise the asset goes to the front and is
  // counted: 2 assets of 80 bytes and one of 40 make 3 of 120.
  if (list.items.some(({ id }) => id === asset.id)) {
    return { ...list, items: list.items.map(item => (item.id === asset.id ? asset : item)) }
  }
  return { items: [asset, ...list.items], usage: withUsage(list, 1, asset.bytes) }
}

function withoutAsset(list: AssetList, id: string): AssetList {
  const gone = list.items.find(item => item.id === id)
  // Guards the usage: an asset that isn't in this list must not be subtracted from it.
  if (!gone) return list
  return {
    items: list.items.filter(item => item !== gone),
    usage: withUsage(list, -1, -gone.bytes),
  }
}

/**
 * Count and bytes are differences and may be negative. Other fields of the usage are carried over.
 */
const withUsage = ({ usage }: AssetList, count: number, bytes: number) => ({
  ...usage,
  count: usage.count + count,
  bytes: usage.bytes + bytes,
})
