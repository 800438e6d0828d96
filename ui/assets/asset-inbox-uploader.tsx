/*
 * Takes files from the launcher's inbox one at a time, converts each to a game asset and uploads
 * it for the signed-in player. A notice from the bridge makes the inbox query stale, and a new
 * listing runs the effect that picks the next file. The end of an upload asks for another listing,
 * and that one starts the file after it. Progress and results go to the shared outcome store, and
 * nothing is drawn here.
 */
import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import type { Bridge } from '../../bridge/operations'
import type { AssetInboxItem } from '../../bridge/types/assets'
import { assetNameFromFile } from '../../course/sources/map/custom-assets'
import { useAuth } from '../frame/auth-provider'
import { getBridge } from '../frame/bridge'
import { expiredLogin } from '../frame/password-needed'
import { getSession } from '../frame/session'
import { addUploadedAsset, assetQueryKeys, useAssetInbox } from './asset-queries'
import { convertModel } from './convert/convert-model'
import { uploadConvertedAsset } from './upload-converted-asset'
import {
  recordAssetUpload,
  setAssetInboxProgress,
  uploadErrorReasons,
  uploadOutcomeText,
} from './upload-outcomes'

/** Uploads what Blender sends, whichever page is open. */
export default function AssetInboxUploader() {
  const bridge = getBridge()
  return bridge && <InboxUploads bridge={bridge} />
}

function InboxUploads({ bridge }: { bridge: Bridge }) {
  const cache = useQueryClient()
  const userId = useAuth().authState?.user.id
  const { data: inbox, dataUpdatedAt } = useAssetInbox()
  // A ref and not state, so that a listing which arrives during an upload finds it set at once and
  // starts no second one.
  const isBusy = useRef(false)
  // A listing from before the end of an upload still shows its file as waiting.
  const [endedAt, setEndedAt] = useState(0)

  useEffect(
    () =>
      bridge.onAssetInboxChanged(() => {
        void cache.invalidateQueries({ queryKey: assetQueryKeys.inbox })
      }),
    [bridge, cache],
  )

  useEffect(() => {
    // Once a login has expired the files wait for the next one.
    if (!userId || getSession()?.user.id !== userId) return
    if (!inbox || isBusy.current || dataUpdatedAt < endedAt) return
    // A file marked as failed is passed over, so it doesn't hold up those behind it.
    const next = inbox.items.find(item => item.ready && !item.failure)
    if (!next) return
    isBusy.current = true
    void uploadFromInbox(next, { bridge, cache, userId })
      .catch(async error => {
        // It waits for the next login, too.
        if (expiredLogin.get()) return
        // A page that is loaded anew ends its requests, and is gone before a timer: the next one uploads it.
        await new Promise(resolve => setTimeout(resolve))
        await bridge.markAssetInboxFailed(next.name, uploadErrorReasons(error).join(' '))
      })
      .catch(() => {})
      .finally(() => {
        setAssetInboxProgress([])
        // This must be cleared before endedAt is set: that render runs the effect again. It then
        // waits for a listing newer than endedAt, which the invalidation below brings.
        isBusy.current = false
        setEndedAt(Date.now())
        void cache.invalidateQueries({ queryKey: assetQueryKeys.inbox })
      })
  }, [bridge, cache, userId, inbox, dataUpdatedAt, endedAt])

  return null
}

type UploadPlace = { bridge: Bridge; cache: QueryClient; userId: string }

async function uploadFromInbox(item: AssetInboxItem, { bridge, cache, userId }: UploadPlace) {
  const { name } = item
  const report = (step: string, fraction: number) =>
    setAssetInboxProgress([{ name, step, fraction }])
  report('Reading', 0)
  const bytes = await bridge.readAssetInboxFile(name)
  // Converting fills the first 0.9 of the bar, so a fraction of 0.5 is reported as 0.45. The
  // upload then shows 0.92 until it ends.
  const converted = await convertModel([{ name, bytes }], {}, (step, fraction) =>
    report(step, fraction * 0.9),
  )
  report('Uploading', 0.92)
  const { outcome, ...asset } = await uploadConvertedAsset({
    name: converted.assetName ?? assetNameFromFile(name),
    userId,
    converted,
    sourceFormat: converted.sourceFormat,
    inboxItem: item,
  })
  recordAssetUpload({
    userId,
    file: name,
    asset: asset.name,
    text: uploadOutcomeText(outcome, asset.version),
  })
  // Only a new version changes what an id that is already in use stands for, so only then are
  // resolved assets read again.
  await addUploadedAsset(cache, userId, asset, outcome === 'version')
}
