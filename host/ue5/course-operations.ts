import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { exists } from '../files/exists'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { exportsDir } from '../state/folders'
import { courseMapPath, isCoursePlugin, isPluginName } from './course-plugin-name'
import {
  coursePluginsIn,
  findPlugin,
  listPluginVersions,
  pluginsFolder,
  removeCourseFiles,
  removePlugin,
} from './course-plugins'
import { engineRequirementMessage, openInEditor, projectFileName } from './editor'
import { detectConfiguredEngine } from './engine-detection'
import { listExportZips } from './export-zips'
import { refuseInUse } from './files-in-use'

/** The editor project's courses: what needs the files on this machine only. */
export function registerCourses(handlers: HandlerTable, host: HostContext): void {
  const { settings, shell, jobs, userDataFolder } = host
  const projectFolder = async () => (await settings.getSettings()).installDir
  const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

  /** An earlier release kept the versions in a file; nothing reads it any more. */
  let retiredFile: Promise<void> | undefined
  const versionsOf = async (courseId: string) => {
    retiredFile ??= rm(join(userDataFolder, 'course-versions.json'), { force: true }).catch(
      () => {},
    )
    await retiredFile
    const project = await projectFolder()
    const known = project && isText(courseId)
    return { versions: known ? await listPluginVersions(project, courseId) : [] }
  }
  const openProject = async (mapPath?: string) => {
    const engine = await detectConfiguredEngine(host)
    if (!engine.found || !engine.enginePath) {
      return { launched: false, error: engineRequirementMessage(engine) }
    }
    const projectFile = join(await projectFolder(), projectFileName)
    if (!mapPath && !(await exists(projectFile))) {
      return { launched: false, error: 'Plotwright.uproject not found — sync the project first' }
    }
    return openInEditor(engine.enginePath, projectFile, mapPath)
  }

  handlers.handle('launchPlotwright', () => openProject())
  handlers.handle('launchCourse', async (_caller, plugin) =>
    (await findPlugin(await projectFolder(), plugin))
      ? openProject(courseMapPath(plugin))
      : { launched: false, error: "This course isn't imported on this machine" },
  )
  handlers.handle('coursePluginsPresent', async (_caller, plugins) => {
    const project = await projectFolder()
    const asked = Array.isArray(plugins) ? plugins : []
    return Object.fromEntries(
      await Promise.all(
        asked.map(async plugin => [plugin, (await findPlugin(project, plugin)) !== undefined]),
      ),
    )
  })

  handlers.handle('listCourseVersions', (_caller, courseId) => versionsOf(courseId))
  handlers.handle('deleteCourseVersion', async (_caller, courseId, plugin) => {
    const project = await projectFolder()
    if (!project || !isText(courseId) || !isText(plugin) || !isCoursePlugin(plugin, courseId)) {
      throw new Error(`${plugin} is not a plugin of this course.`)
    }
    refuseInUse(host, [plugin])
    await removePlugin(project, plugin)
    return versionsOf(courseId)
  })
  handlers.handle('revealCourseVersion', async (_caller, courseId, plugin) => {
    const project = await projectFolder()
    if (!project || !isText(courseId) || !isText(plugin) || !isCoursePlugin(plugin, courseId)) {
      return
    }
    const folder = await findPlugin(project, plugin)
    if (folder) await shell.revealFile(folder)
    else await shell.openFolder(pluginsFolder(project))
  })
  handlers.handle('revealCoursePlugin', async (_caller, plugin) => {
    const project = await projectFolder()
    if (project && isPluginName(plugin)) {
      await shell.revealFile(join(pluginsFolder(project), plugin))
    }
  })
  handlers.handle('removeCourseLocalFiles', async (_caller, courseId) => {
    const current = await settings.getSettings()
    if (!current.installDir || !isText(courseId)) return { removedPlugins: [], removedZips: 0 }
    refuseInUse(host, await coursePluginsIn(current.installDir, courseId))
    return removeCourseFiles(current.installDir, exportsDir(current), courseId)
  })
  handlers.handle('listExports', async (_caller, courseId) =>
    listExportZips(
      exportsDir(await settings.getSettings()),
      isText(courseId) ? courseId : undefined,
    ),
  )

  handlers.handle('cancelUe5', () => jobs.cancel('ue5Job'))
}
