/*
 * Runs the bringing over of a course's own UE5 meshes and keeps its state for the page. A run
 * first has the host export the plugin's meshes, or joins an export already under way, and then
 * hands the manifest and the saved record to bringAssets, with functions that read, convert,
 * upload and place. Phases are reported along the way, and the run ends in one outcome, either a
 * result or a failure text. One abort controller serves as the lock against a second run and as
 * the means to stop the current one.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import type { HostJob } from '../../../bridge/types/host-job'
import type { ConversionAllowance } from '../../../server/types/assets'
import { assetQueryKeys } from '../../assets/asset-queries'
import { convertModel } from '../../assets/convert/convert-model'
import { uploadConvertedAsset } from '../../assets/upload-converted-asset'
import { assetsApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'
import { failureText } from '../../frame/failure-text'
import { joinHostJob, runHostJob, showEndToSamePlayer } from '../../frame/host-job'
import { showAssetExportEnd } from '../editor-job-ends'
import type { AssetManifest } from './asset-manifest'
import { type BringPhase, type BringResult, bringAssets } from './bring-assets'
import { parseBringRecord } from './bring-record'
import { bringQueryKeys } from './conversion-queries'
import { afterExportLine, type ExportProgress, exportStarting } from './export-progress'

export type RunPhase = { step: 'export'; progress: ExportProgress } | BringPhase

type Outcome = { result: BringResult } | { failure: string }

export type BringWay = {
  /** Also where the last export is still good. */
  exportsAgain?: boolean
  /** An export that is under way since before the page was opened. */
  underWay?: HostJob
}

/**
 * What a run gives when it is stopped before the export's result is used.
 */
const nothingBrought: BringResult = {
  assets: 0,
  placed: 0,
  alreadyPlaced: 0,
  drafted: false,
  listed: [],
  cancelled: true,
}

/** Exports the player's own meshes, uploads each once, and places them on the course. */
export function useBringAssets(courseId: string) {
  const cache = useQueryClient()
  const [phase, setPhase] = useState<RunPhase | null>(null)
  const [startedAt, setStartedAt] = useState(0)
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  const [isStopping, setStopping] = useState(false)
  // A ref rather than state, since run must see at once that another run has begun, without
  // waiting for a render.
  const running = useRef<AbortController | null>(null)
  /** A new export was asked for, and has not come about yet. */
  const wantsExport = useRef(false)
  // Leaving the page stops the steps after the export.
  useEffect(() => () => running.current?.abort(), [])

  async function bring(
    plugin: string,
    allowance: ConversionAllowance,
    underWay: HostJob | undefined,
    signal: AbortSignal,
  ): Promise<BringResult> {
    const bridge = getBridge()!
    const { usage, placements, canvasSize } = allowance
    // Kept outside React's state because each log line builds on the progress before it.
    let progress = exportStarting
    setPhase({ step: 'export', progress })
    const exporting = runHostJob({
      start: () =>
        underWay
          ? joinHostJob('assetExport', underWay)
          : bridge.exportCustomAssetsViaUe5(plugin, canvasSize, wantsExport.current),
      // Told apart by kind and plugin, so the export of another plugin is not taken for this one.
      isSame: ({ kind, subject }) => kind === 'assetExport' && subject === plugin,
      listen: bridge.onUe5Progress,
      onProgress({ logLine }, at = Date.now()) {
        if (!logLine) return
        // The start can move back but not forward. Lines of an export that was joined late may be
        // older than this run, and the time shown then counts from the oldest of them.
        setStartedAt(before => Math.min(before, at))
        progress = afterExportLine(progress, logLine)
        setPhase({ step: 'export', progress })
      },
    })
    // It goes on when the page is left, which follows it again once it is opened.
    const pageQuery = { queryKey: bringQueryKeys.allowance(courseId) }
    // Not awaited, so the run goes on by itself. The allowance query is active while a page for
    // this course uses it, and the end is announced here only if none does.
    void showEndToSamePlayer(exporting, async answer => {
      if (!cache.getQueryCache().find(pageQuery)?.isActive()) await showAssetExportEnd(answer)
    })
    const exported = await exporting
    // Looked at before the failure below, so that a cancelled export does not end as an error. The
    // signal covers a stop that came while the export was finishing.
    if (exported.cancelled || signal.aborted) return nothingBrought
    const { ok, manifest, error } = exported
    if (!ok || !manifest) throw new Error(error || 'The export of your UE5 assets failed')

    // Reset only after an export that worked. After a failed or cancelled one the wish stays, and
    // the next run asks for a new export even without exportsAgain.
    wantsExport.current = false
    const record = await bridge.readCustomAssetProgress(plugin)
    // The room for assets is what the allowance has left: 90 used of 100 leaves 10, and a count
    // above the maximum gives 0 instead of a negative number.
    return bringAssets(
      {
        manifest: manifest as unknown as AssetManifest,
        record: parseBringRecord(record, courseId, canvasSize),
        signal,
        onPhase: setPhase,
        room: { assets: Math.max(0, usage.maxCount - usage.count), placements: placements.max },
      },
      {
        readMesh: file => bridge.readCustomAssetMesh(plugin, file),
        convert: (files, options) => convertModel(files, options),
        upload: (name, converted) =>
          uploadConvertedAsset({ name, converted, sourceFormat: 'glb', conversionOf: courseId }),
        place: batch => assetsApi.placeConversion(courseId, batch),
        liveAssetIds: async () => new Set((await assetsApi.list()).items.map(({ id }) => id)),
        // Saved under the plugin, from where the next run reads it before it goes on.
        saveRecord: record => bridge.writeCustomAssetProgress(plugin, JSON.stringify(record)),
      },
    )
  }

  return {
    phase,
    startedAt,
    outcome,
    /** Cancel was pressed, and the step under way has yet to end. */
    isStopping,

    async run(
      plugin: string,
      allowance: ConversionAllowance,
      { exportsAgain = false, underWay }: BringWay = {},
    ) {
      // A second call during a run does nothing, and its options are ignored as well.
      if (running.current) return
      const stop = new AbortController()
      running.current = stop
      wantsExport.current ||= exportsAgain
      setStartedAt(Date.now())
      setOutcome(null)
      setStopping(false)
      try {
        setOutcome({ result: await bring(plugin, allowance, underWay, stop.signal) })
      } catch (error) {
        // Errors of the export and of the later steps all end up here, so run does not reject for
        // them and the lines below still release the lock.
        setOutcome({ failure: failureText(error, 'Your UE5 assets could not be brought over') })
      }
      running.current = null
      setPhase(null)
      // Done after a failure or a cancel too, since assets may already have been uploaded by then.
      for (const queryKey of [
        bringQueryKeys.allowance(courseId),
        bringQueryKeys.record(plugin),
        assetQueryKeys.all,
      ]) {
        void cache.invalidateQueries({ queryKey })
      }
    },

    cancel() {
      // Stays set until the next run begins, not just until the work has stopped.
      setStopping(true)
      // This ends the page's own steps. The export runs in the host, which has to be told
      // separately.
      running.current?.abort()
      // The work ends by itself if the host could not be told.
      if (phase?.step === 'export')
        getBridge()!
          .cancelUe5()
          .catch(() => {})
    },
  }
}
