import { join } from 'node:path'
import type { RecookMethod, RecookOutcome, RecookProgressEvent } from '../../../bridge/types/ue5'
import { errorMessage } from '../../error-message'
import type { HandlerTable } from '../../handlers'
import type { HostContext } from '../../host-context'
import { coursesClient } from '../../network/courses-client'
import { createTaskSlots } from '../../task-slots'
import { courseMapPath } from '../course-plugin-name'
import { basePluginIn, coursePluginsIn, findPlugin, pluginHasFiles } from '../course-plugins'
import { openInEditor, projectFileName } from '../editor'
import { refuseInUse, whyInUse } from '../files-in-use'
import { endOrphanedEditors } from '../orphaned-editors'
import { clearPluginSources, installPluginSource, withArchivedSource } from '../plugin-source'
import { clearInterruptedWork } from '../work-in-projects'
import { findTargetEngine, projectForEngine } from './editor-projects'
import { clearCapture, preparePakRebuild } from './pak-rebuild'
import { removeHalfMade, restoreParkedPlugin } from './parked-plugins'
import { allPendingRebuilds, discardPendingRebuild, pendingRebuildFor } from './pending-rebuilds'
import { publishPreparedRebuild } from './publish-rebuild'
import type { Rebuild } from './rebuild'
import { prepareSourceRebuild } from './source-rebuild'
import { listUpgradeCandidates, sourceIn } from './upgrade-candidates'

/** Moving published courses to the engine of this machine. */
export function registerRecook(handlers: HandlerTable, host: HostContext): void {
  const startedAt = Date.now()
  /** A run may start while the scan before it still clears up. */
  const oneAtATime = createTaskSlots(1)
  const clearUpAfterLastRun = async () => {
    await endOrphanedEditors(host.userDataFolder)
    await clearInterruptedWork(host, startedAt, {
      halfMade: removeHalfMade,
      parked: restoreParkedPlugin,
      captured: clearCapture,
    })
    await clearPluginSources(host, startedAt)
  }
  // Nobody should have to look for upgrades to find their own plugin again.
  oneAtATime(clearUpAfterLastRun).catch(error => console.error(`[recook] ${errorMessage(error)}`))

  handlers.handle('recookScan', async (_caller, auth) => {
    const target = await findTargetEngine(host)
    await oneAtATime(async () => {
      if (!host.jobs.isRunning('recookJob')) await clearUpAfterLastRun()
    }).catch(error => console.error(`[recook] ${errorMessage(error)}`))
    const items = await listUpgradeCandidates(host, auth, target.version)
    const { installDir } = await host.settings.getSettings()
    for (const pending of await allPendingRebuilds(host)) {
      const { plugin, method, preparedAt, courseId } = pending
      if (!(await findPlugin(installDir, plugin))) {
        console.warn(
          `[recook] pending rebuild ${plugin} has no plugin folder — clearing the stale review entry`,
        )
        await discardPendingRebuild(host, pending)
        continue
      }
      const item = items.find(one => one.courseId.toLowerCase() === courseId.toLowerCase())
      if (item) Object.assign(item, { pendingPlugin: plugin, pendingMethod: method, preparedAt })
    }
    return { targetEngine: target.version, items }
  })

  handlers.handle('recookRun', (caller, auth, courseIds, methods = {}, stage = 'prepare') => {
    const kind = stage === 'publish' ? 'upgradePublish' : 'upgradeRebuild'
    const files: string[] = []
    return host.jobs.run(caller, { kind, files }, async (signal, page) => {
      const target = await findTargetEngine(host)
      // What can't be put back now must not be parked over.
      await oneAtATime(clearUpAfterLastRun)
      const wanted = new Set((Array.isArray(courseIds) ? courseIds : []).map(lowerCase))
      const candidates = (await listUpgradeCandidates(host, auth, target.version)).filter(
        ({ courseId }) => wanted.has(lowerCase(courseId)),
      )
      const { installDir } = await host.settings.getSettings()
      const total = candidates.length
      const send = (event: RecookProgressEvent) => page.send('recookProgress', event)
      send({ phase: 'start', total })
      const outcomes: RecookOutcome[] = []
      for (const [position, candidate] of candidates.entries()) {
        if (signal.aborted) break
        const { courseId, courseTitle } = candidate
        const course = { index: position + 1, total, courseId, courseTitle }
        const report = (line: string) =>
          send({ phase: 'line', ...course, line: `[${courseTitle}] ${line}` })
        const rebuild = { host, auth, target, candidate, files, signal, report }
        const method = (methods as Record<string, RecookMethod> | null)?.[lowerCase(courseId)]
        const plugins = await coursePluginsIn(installDir, courseId)
        const error = whyInUse(host, plugins)
        if (!error) files.push(...plugins)
        const outcome = error
          ? { courseId, courseTitle, ok: false, error }
          : await (stage === 'publish' ? publish(rebuild) : prepare(rebuild, method))
        if (!outcome.ok) console.error(`[recook] ${courseTitle}: ${outcome.error}`)
        outcomes.push(outcome)
        send({ phase: 'courseDone', ...course, outcome })
      }
      send({ phase: 'done', total })
      return { outcomes }
    })
  })
  handlers.handle('cancelRecook', () => host.jobs.cancel('recookJob'))

  handlers.handle('recookDownloadSource', async (_caller, auth, courseId, versionId, cooked) => {
    const target = await findTargetEngine(host)
    const project = await projectForEngine(host, target.version, cooked || null)
    const present = await basePluginIn(project.installDir, String(courseId))
    if (present) return sourceIn(project, present, true)
    const source = { projectFolder: project.installDir, courseId, versionId }
    return withArchivedSource(host, auth, source, async archive => {
      const { plugin } = archive
      const alreadyPresent = await pluginHasFiles(project.installDir, plugin)
      if (!alreadyPresent) {
        await installPluginSource(archive, project.installDir)
      }
      return sourceIn(project, plugin, alreadyPresent)
    })
  })

  handlers.handle('recookOpenSource', async (_caller, plugin, cooked) => {
    try {
      const target = await findTargetEngine(host)
      const { installDir, enginePath } = await projectForEngine(
        host,
        target.version,
        cooked || null,
      )
      if (!(await findPlugin(installDir, plugin))) {
        const error = `${plugin} is not in ${installDir} — download the source first`
        return { launched: false, error }
      }
      return await openInEditor(
        enginePath,
        join(installDir, projectFileName),
        courseMapPath(plugin),
      )
    } catch (error) {
      return { launched: false, error: errorMessage(error) }
    }
  })

  handlers.handle('recookDiscardPending', async (_caller, courseId) => {
    const pending = await pendingRebuildFor(host, lowerCase(courseId))
    if (!pending) return
    refuseInUse(host, [pending.plugin])
    await discardPendingRebuild(host, pending)
  })

  handlers.handle('recookDeleteVersion', async (_caller, auth, courseId, versionId) => {
    const pending = await pendingRebuildFor(host, lowerCase(courseId))
    const madeOfIt = pending?.fromVersionId === versionId ? pending : undefined
    if (madeOfIt) refuseInUse(host, [madeOfIt.plugin])
    await coursesClient(auth, 'delete version').deleteVersion(courseId, versionId)
    if (madeOfIt) await discardPendingRebuild(host, madeOfIt)
  })
}

const lowerCase = (id: unknown) => String(id).toLowerCase()

async function publish(rebuild: Rebuild): Promise<RecookOutcome> {
  const { host, candidate, report } = rebuild
  const { courseId, courseTitle } = candidate
  const pending = await pendingRebuildFor(host, courseId)
  if (!pending) {
    const error = 'not prepared — run the rebuild stage and review it first'
    return { courseId, courseTitle, ok: false, error }
  }
  report(`publishing reviewed plugin ${pending.plugin}`)
  return publishPreparedRebuild(rebuild, pending)
}

async function prepare(rebuild: Rebuild, chosen?: RecookMethod): Promise<RecookOutcome> {
  const { host, candidate, report } = rebuild
  const { courseId, courseTitle, canAutoUpgrade } = candidate
  const method = chosen ?? (canAutoUpgrade ? 'source' : 'pak')
  if (method === 'source' && !canAutoUpgrade) {
    const error = 'no archived plugin source for this version — use the pak rebuild'
    return { courseId, courseTitle, ok: false, error }
  }
  const earlier = await pendingRebuildFor(host, courseId)
  if (earlier) {
    report(`discarding previous unpublished rebuild ${earlier.plugin}`)
    await discardPendingRebuild(host, earlier)
  }
  const isSource = method === 'source'
  report(isSource ? 'starting (archived source)' : 'starting (pak rebuild)')
  return isSource ? prepareSourceRebuild(rebuild) : preparePakRebuild(rebuild)
}
