/** What the editor project's scripts can do, with the markers they answer by. */
import { join, resolve } from 'node:path'
import { exists } from '../files/exists'
import type { HostContext } from '../host-context'
import { engineRequirementMessage, projectFileName } from './editor'
import type { ResultMarkers } from './editor-log'
import { detectConfiguredEngine, isDevelopmentRun } from './engine-detection'
import { type EditorContext, runEditorPythonScript } from './headless-editor'

interface EditorJob<Answer> {
  script: string
  markers: ResultMarkers
  renderOffscreen: boolean
  /** Before the script's own words when the job failed. */
  failure: string
  /** How much of those words is told. */
  keep: number
  read(payload: string): Answer
}

const counts = (payload: string) => {
  const [first = 0, second = 0] = payload.split('/').map(text => Number.parseInt(text, 10) || 0)
  return { first, second }
}

const restOfLine = (marker: string) => new RegExp(`${marker}(?: ([^\\r\\n]*))?`, 'g')

export const editorJobs = {
  export: {
    script: 'ue_export_course.py',
    markers: { ok: /PY_EXPORT_OK (\S+)/g, fail: restOfLine('PY_EXPORT_FAIL') },
    renderOffscreen: false,
    failure: 'export failed: ',
    keep: 20_000,
    read: zipName => ({ zipName: zipName.trim() }),
  } satisfies EditorJob<{ zipName: string }>,
  duplicate: {
    script: 'ue_duplicate_course.py',
    markers: { ok: /PY_DUPLICATE_OK (\S+)/g, fail: restOfLine('PY_DUPLICATE_FAIL') },
    renderOffscreen: false,
    failure: 'duplicate failed: ',
    keep: 200,
    read: plugin => ({ plugin: plugin.trim() }),
  } satisfies EditorJob<{ plugin: string }>,
  migrateCourse: {
    script: 'ue_migrate_course.py',
    markers: { ok: /PY_MIGRATE_OK (\d+)/g, fail: /PY_MIGRATE_FAIL(?: (\S+))?/g },
    renderOffscreen: true,
    failure: 'migrate failed: ',
    keep: 2000,
    read: holes => ({ holes: Number.parseInt(holes, 10) || 0 }),
  } satisfies EditorJob<{ holes: number }>,
  rescuePak: {
    script: 'ue_rescue_pak.py',
    markers: { ok: /RESCUE_PAK_OK (\d+\/\d+)/g, fail: restOfLine('RESCUE_PAK_FAIL') },
    renderOffscreen: true,
    failure: 'pak rescue failed: ',
    keep: 2000,
    read(payload) {
      const { first, second } = counts(payload)
      return { meshes: first, actors: second }
    },
  } satisfies EditorJob<{ meshes: number; actors: number }>,
  applyRescue: {
    script: 'ue_apply_rescue.py',
    markers: { ok: /RESCUE_APPLY_OK (\d+\/\d+)/g, fail: restOfLine('RESCUE_APPLY_FAIL') },
    renderOffscreen: true,
    failure: 'rescue apply failed: ',
    keep: 2000,
    read(payload) {
      const { first, second } = counts(payload)
      return { spawnedActors: first, placedMeshes: second }
    },
  } satisfies EditorJob<{ spawnedActors: number; placedMeshes: number }>,
  customAssets: {
    script: 'ue_export_custom_assets.py',
    markers: {
      ok: /PY_CUSTOM_ASSETS_OK ([^\r\n]*)/g,
      fail: restOfLine('PY_CUSTOM_ASSETS_FAIL'),
    },
    renderOffscreen: true,
    failure: 'The export of your UE5 assets failed: ',
    keep: 300,
    read: path => ({ manifestPath: path.trim() }),
  } satisfies EditorJob<{ manifestPath: string }>,
}

type JobName = keyof typeof editorJobs
type Answer<Name extends JobName> = ReturnType<(typeof editorJobs)[Name]['read']>

export interface JobOptions {
  onLine?: ((line: string) => void) | undefined
  signal?: AbortSignal | undefined
}

/** Fails with the script's own words. Arguments must be free of white space. */
export async function runEditorJob<Name extends JobName>(
  host: ScriptPlace,
  name: Name,
  editor: EditorContext,
  scriptArguments: string[],
  options: JobOptions = {},
): Promise<Answer<Name>> {
  const job: EditorJob<unknown> = editorJobs[name]
  const scriptPath = await locateEditorScript(host, job.script)
  if (!scriptPath) throw new Error(`${job.script} not found (Python tools not bundled)`)
  const { ok, payload } = await runEditorPythonScript({
    ...editor,
    ...options,
    userDataFolder: host.userDataFolder,
    scriptPath,
    scriptArguments: scriptArguments.join(' '),
    markers: job.markers,
    renderOffscreen: job.renderOffscreen,
  })
  if (!ok) throw new Error(job.failure + payload.trim().slice(0, job.keep))
  return job.read(payload) as Answer<Name>
}

type ScriptPlace = Pick<HostContext, 'identity' | 'resourcesFolder' | 'userDataFolder'>

async function locateEditorScript(
  { identity, resourcesFolder }: ScriptPlace,
  script: string,
): Promise<string | undefined> {
  const ofWorkTree = resolve('..', 'Tools', 'UE5Python')
  const folders = isDevelopmentRun(identity)
    ? [ofWorkTree]
    : [join(resourcesFolder, 'ue5-python'), resolve('resources', 'ue5-python'), ofWorkTree]
  for (const folder of folders) {
    const path = join(folder, script)
    if (await exists(path)) return path
  }
  return undefined
}

/** The configured project with the configured engine. Re-cooks may run beside other jobs. */
export async function editorContext(
  host: Pick<HostContext, 'settings' | 'identity'>,
  logName: 'PlotwrightHeadless' | 'PlotwrightRecook' = 'PlotwrightHeadless',
): Promise<EditorContext> {
  const engine = await detectConfiguredEngine(host)
  if (!engine.found || !engine.enginePath) throw new Error(engineRequirementMessage(engine))
  const { installDir } = await host.settings.getSettings()
  const projectFile = join(installDir, projectFileName)
  if (!(await exists(projectFile))) {
    throw new Error('Plotwright project not found — sync the project first')
  }
  const logPath = join(installDir, 'Saved', 'Logs', `${logName}.log`)
  return { engineRoot: engine.enginePath, projectFile, logPath }
}
