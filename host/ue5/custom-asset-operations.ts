/** The player's own models in a course of the editor project, exported for the runtime course. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CustomAssetExportResult, CustomAssetManifest } from '../../bridge/types/ue5'
import { errorMessage } from '../error-message'
import { writeFileAtomically } from '../files/atomic-write'
import { errorCode } from '../files/error-code'
import type { Caller, HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { isPluginName } from './course-plugin-name'
import { assetExportOf, findPlugin } from './course-plugins'
import { editorContext, runEditorJob } from './editor-jobs'

const nothing: CustomAssetExportResult = {
  ok: false,
  manifest: null,
  reused: false,
  cancelled: false,
}

export function registerCustomAssets(handlers: HandlerTable, host: HostContext): void {
  const folderOf = async (plugin: unknown) => {
    if (!isPluginName(plugin)) throw new Error(`Not a course plugin: ${plugin}`)
    const { installDir } = await host.settings.getSettings()
    return assetExportOf(installDir, plugin)
  }
  const readCustomAssetManifest = async (plugin: unknown): Promise<CustomAssetManifest | null> => {
    const text = await readIfThere(join(await folderOf(plugin), 'manifest.json'))
    return text === null ? null : JSON.parse(text)
  }

  handlers.handle('exportCustomAssetsViaUe5', async (caller, plugin, canvasSizeM, force) => {
    const { installDir } = await host.settings.getSettings()
    if (!(await findPlugin(installDir, plugin))) {
      const error = "This course isn't in your Plotwright project on this machine"
      return { ...nothing, error }
    }
    if (!Number.isFinite(canvasSizeM)) return { ...nothing, error: 'The canvas has no size' }
    const earlier = force ? null : await readCustomAssetManifest(plugin).catch(() => null)
    if (earlier?.canvasSizeM === canvasSizeM) {
      return { ...nothing, ok: true, manifest: earlier, reused: true }
    }
    const run = async (signal: AbortSignal, page: Caller): Promise<CustomAssetExportResult> => {
      try {
        const editor = await editorContext(host)
        await runEditorJob(host, 'customAssets', editor, [plugin, String(canvasSizeM)], {
          signal,
          onLine(logLine) {
            if (!/PY_CUSTOM_ASSETS|LogGLTF|Error:/.test(logLine)) return
            page.send('ue5Progress', { phase: 'exporting', logLine })
          },
        })
        const manifest = await readCustomAssetManifest(plugin)
        if (!manifest) throw new Error('The export of your UE5 assets wrote no manifest')
        return { ...nothing, ok: true, manifest }
      } catch (error) {
        if (signal.aborted) return { ...nothing, cancelled: true }
        const text = errorMessage(error)
        console.error(`[ue5] custom asset export failed for ${plugin}: ${text.slice(0, 2000)}`)
        return { ...nothing, error: text }
      }
    }
    // Only a slot that is taken fails here.
    return host.jobs
      .run(caller, { kind: 'assetExport', subject: plugin, files: [plugin] }, run)
      .catch(error => ({ ...nothing, error: errorMessage(error) }))
  })

  handlers.handle('readCustomAssetMesh', async (_caller, plugin, meshFile) => {
    const folder = await folderOf(plugin)
    if (typeof meshFile !== 'string' || !/^m\d+\.glb$/.test(meshFile)) {
      throw new Error(`Not an exported mesh: ${meshFile}`)
    }
    return readFile(join(folder, meshFile))
  })
  handlers.handle('readCustomAssetProgress', async (_caller, plugin) =>
    readIfThere(join(await folderOf(plugin), 'progress.json')),
  )
  handlers.handle('writeCustomAssetProgress', async (_caller, plugin, json) => {
    const path = join(await folderOf(plugin), 'progress.json')
    JSON.parse(json)
    await writeFileAtomically(path, json, `${path}.tmp`)
  })
}

const readIfThere = (path: string) =>
  readFile(path, 'utf8').catch(error => {
    if (errorCode(error) === 'ENOENT') return null
    throw error
  })
