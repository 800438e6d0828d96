/**
 * Prepares a course for a newer engine when only its cooked package is left: an editor of the
 * generation that cooked it captures the course, and the current one builds a plugin of that.
 */
import { copyFile, cp, mkdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { RecookOutcome } from '../../../bridge/types/ue5'
import { exists } from '../../files/exists'
import { isFileNameComponent } from '../../files/file-name-component'
import { coursesClient } from '../../network/courses-client'
import { downloadStoredFile } from '../../network/stored-files'
import { requireNoOtherCourse } from '../course-plugin-name'
import { findPlugin, nextVersionName, pluginsFolder } from '../course-plugins'
import { runEditorJob } from '../editor-jobs'
import { removeAllButContent } from '../foreign-content'
import { withPluginUnfinished } from '../unfinished-plugins'
import { noteWork } from '../work-in-projects'
import { type EditorProject, editorOf, projectForEngine, targetProject } from './editor-projects'
import { restoreLeftMirrorFiles, restoreMirrorFiles } from './mirror-files'
import { withPluginParked } from './parked-plugins'
import { savePendingRebuild } from './pending-rebuilds'
import { failedOutcome, type Rebuild } from './rebuild'
import { extractVersionPak } from './version-pak'

const rescueStagingPlugin = 'CourseRescueStaging'

const stagingContent = (project: string, plugin: string) =>
  join(pluginsFolder(project), rescueStagingPlugin, 'Content', plugin)

/** After a launcher that was killed. Only while no run is going. */
export async function clearCapture(project: string, plugin: string): Promise<void> {
  await restoreMirrorFiles(project, plugin, line => console.warn(`[recook] ${line}`))
  await rm(stagingContent(project, plugin), { recursive: true, force: true })
}

export async function preparePakRebuild(rebuild: Rebuild): Promise<RecookOutcome> {
  const { host, candidate } = rebuild
  const { courseId, courseTitle } = candidate
  const { installDir } = await host.settings.getSettings()
  const rescueFolder = join(installDir, 'Saved', 'CourseRescue', courseId)
  /** What this run has made, and may therefore delete. */
  const made: string[] = []
  const leftovers: string[] = []
  const remove = async (folders: string[]) => {
    for (const folder of folders) {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }
  try {
    if (!isFileNameComponent(courseId)) throw new Error(`"${courseId}" is no course id`)
    // The editor's scripts are given paths in there, and split their arguments at spaces.
    if (/\s/.test(rescueFolder)) {
      throw new Error(
        `a course can't be rebuilt from its pak in a folder with a space in its name: choose another install location than ${installDir}`,
      )
    }
    const found = await rebuildFromPak(rebuild, { rescueFolder, made, leftovers })
    await remove(leftovers)
    return { courseId, courseTitle, ok: true, prepared: true, rescued: true, ...found }
  } catch (error) {
    await remove([...made, ...leftovers])
    const outcome = failedOutcome(rebuild, error)
    const words = `${outcome.error} — full editor logs: ${rescueFolder}`
    return { ...outcome, rescued: true, error: words }
  }
}

async function rebuildFromPak(
  rebuild: Rebuild,
  { rescueFolder, made, leftovers }: { rescueFolder: string; made: string[]; leftovers: string[] },
): Promise<Partial<RecookOutcome>> {
  const { host, auth, target, candidate, signal, report } = rebuild
  const { courseId, courseTitle, versionId, engineVersion } = candidate
  const home = await targetProject(host)
  const extraction = await projectForEngine(host, target.version, engineVersion)
  const isElsewhere = extraction.legacy

  report('downloading cooked pak')
  const zipPath = join(rescueFolder, 'version.zip')
  const courses = coursesClient(auth, 'version pak download url', signal)
  const { downloadUrl } = await courses.getVersionDownloadUrl(courseId, versionId, 'Windows')
  if (!downloadUrl) throw new Error('version download response had no downloadUrl')
  await downloadStoredFile(downloadUrl, zipPath, { what: 'download', signal })
  const { pakPath, pluginName: plugin } = await extractVersionPak(zipPath, rescueFolder)
  requireNoOtherCourse(plugin, courseId)
  await rm(zipPath, { force: true })
  report(`pak plugin: ${plugin}`)
  for (const { installDir } of isElsewhere ? [home, extraction] : [home]) {
    leftovers.push(stagingContent(installDir, plugin))
    await noteWork(host, installDir, 'captured', plugin)
  }

  const asNewVersion = (await findPlugin(home.installDir, plugin)) !== undefined
  const name = asNewVersion ? await nextVersionName(home.installDir, courseId, plugin) : plugin
  if (asNewVersion) report(`local plugin present — rebuilding as new version ${name}`)
  if (isElsewhere && (await findPlugin(extraction.installDir, plugin))) {
    throw new Error(
      `legacy project has a local plugin folder "${plugin}" — remove or move it there first`,
    )
  }

  const manifestPath = join(rescueFolder, 'manifest.json')
  const extractLog = join(rescueFolder, 'extract.log')
  const engine = extraction.engineVersion ?? '?'
  report(
    `pak cooked on UE ${engineVersion ?? 'unknown'}; extracting in ${isElsewhere ? 'legacy' : 'target'} project (UE ${engine}) at ${extraction.installDir}`,
  )
  report(`capturing course from pak (engine ${engine})`)
  report(`extraction editor log: ${extractLog}`)
  if (isElsewhere) await checkToolsBuildDate(extraction.installDir, home.installDir, report)
  const capture = async () => {
    await restoreLeftMirrorFiles(extraction.installDir)
    try {
      const editor = editorOf(extraction, extractLog)
      const given = [pakPath, plugin, manifestPath]
      return await runEditorJob(host, 'rescuePak', editor, given, { signal, onLine: report })
    } finally {
      await restoreMirrorFiles(extraction.installDir, plugin, report)
    }
  }
  // The pak's content and a plugin of the same name would hide each other.
  const { meshes, actors } =
    asNewVersion && !isElsewhere
      ? await withPluginParked(host, home.installDir, plugin, capture)
      : await capture()
  await removeAllButContent(stagingContent(extraction.installDir, plugin))
  report(`captured ${meshes} mesh(es), ${actors} actor(s)`)

  if (isElsewhere) await copyStaging(extraction, home, plugin, report)
  const image = await downloadCourseImage(rebuild, join(rescueFolder, 'course-image.png'))
  const applyLog = join(rescueFolder, 'apply.log')
  report(`rebuilding course plugin (target engine ${target.version})`)
  report(`apply editor log: ${applyLog}`)
  await withPluginUnfinished(host, home.installDir, name, async () => {
    made.push(join(pluginsFolder(home.installDir), name))
    const { spawnedActors, placedMeshes } = await runEditorJob(
      host,
      'applyRescue',
      editorOf(home, applyLog),
      [plugin, manifestPath, name === plugin ? '-' : name, ...(image ? [image] : [])],
      { signal, onLine: report },
    )
    if (!(await findPlugin(home.installDir, name))) {
      throw new Error(`the editor reported success, but there is no plugin ${name}`)
    }
    report(`rebuilt: ${spawnedActors} actor(s), ${placedMeshes} mesh(es)/surface(s)`)
    await savePendingRebuild(host, {
      courseId,
      courseTitle,
      plugin: name,
      method: 'pak',
      fromVersionId: versionId,
      fromEngineVersion: engineVersion,
      targetEngine: target.version,
      preparedAt: new Date().toISOString(),
    })
  })
  report(`prepared ${name} — review it in the editor, then publish`)
  return { plugin: name, asNewVersion, rescuedMeshes: meshes, rescuedActors: actors }
}

/** Fixes of the rescue tool are worth nothing in a project that still has the old tool. */
export async function checkToolsBuildDate(
  extractionProject: string,
  homeProject: string,
  report: (line: string) => void,
): Promise<void> {
  const library = [
    'Plugins',
    'PlotwrightTools',
    'Binaries',
    'Win64',
    'UnrealEditor-PlotwrightTools.dll',
  ]
  const builtAt = (project: string) =>
    stat(join(project, ...library)).then(
      ({ mtime }) => mtime,
      () => undefined,
    )
  const [there, here] = await Promise.all([builtAt(extractionProject), builtAt(homeProject)])
  if (!there || !here) return
  const day = (date: Date) => date.toISOString().slice(0, 10)
  report(`extraction project PlotwrightTools: built ${day(there)} (${extractionProject})`)
  if (there >= here) return
  report(
    `WARNING: the extraction project's PlotwrightTools (${day(there)}) is OLDER than the target project's (${day(here)}). The extraction runs in the legacy project, so any recent fix to the rescue tool is NOT in the binary about to run — build + deploy PlotwrightTools into ${extractionProject} first.`,
  )
}

async function copyStaging(
  from: EditorProject,
  to: EditorProject,
  plugin: string,
  report: (line: string) => void,
) {
  const source = stagingContent(from.installDir, plugin)
  if (!(await exists(source))) return
  report('copying captured assets into target project')
  const target = stagingContent(to.installDir, plugin)
  await rm(target, { recursive: true, force: true })
  await mkdir(target, { recursive: true })
  await cp(source, target, { recursive: true })
  const descriptorOf = ({ installDir }: EditorProject) =>
    join(pluginsFolder(installDir), rescueStagingPlugin, `${rescueStagingPlugin}.uplugin`)
  await copyFile(descriptorOf(from), descriptorOf(to)).catch(() => {})
}

/** Answers the picture's path; a course can do without. */
async function downloadCourseImage(
  { auth, candidate, signal, report }: Rebuild,
  path: string,
): Promise<string | undefined> {
  try {
    await rm(path, { force: true })
    const courses = coursesClient(auth, 'course detail', signal)
    const { courseImageUrl } = (await courses.getCourseCard(candidate.courseId)).course
    if (!courseImageUrl) return undefined
    await downloadStoredFile(courseImageUrl, path, { what: 'course image download', signal })
    return path
  } catch {
    report('course image download failed — continuing without')
    return undefined
  }
}
