import { rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { TerrainScanProgress } from '../../bridge/types/terrain'
import { resolveInside } from '../files/resolve-inside'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { createTerrainEnvironment } from './environment/terrain-environment'
import { createExtractors } from './extractors/extractors'
import { importTerrainSources } from './runner/import-files'
import { runTerrainScan } from './runner/scan-files'
import { findRunnerScript, runTerrainJob } from './terrain-job'

export function registerTerrain(handlers: HandlerTable, host: HostContext): void {
  const { identity, jobs, userDataFolder, resourcesFolder, shell } = host
  const environment = createTerrainEnvironment(host)
  const extractors = createExtractors({
    environment,
    scriptFolders: [
      resourcesFolder,
      join('..', 'Tools'),
      // Those that need data of their own are only stood in for, while developing.
      ...(identity.packaged ? [] : [join(resourcesFolder, '..', 'dev', 'terrain-tools')]),
    ],
  })

  handlers.handle('getTerrainEnvStatus', () => environment.getStatus())
  handlers.handle('provisionTerrainEnv', caller =>
    environment.provision(progress => caller.send('terrainEnvProgress', progress)),
  )

  handlers.handle('runTerrain', (caller, auth, payload) => {
    const { dataSource: _, ...listed } = payload ?? {}
    const { contribute, courseTitle } = listed
    const about = { courseId: contribute?.directoryId, subject: courseTitle, payload: listed }
    return jobs.run(caller, { kind: 'terrain', ...about }, (signal, page) =>
      runTerrainJob(
        auth,
        payload,
        { environment, userDataFolder, resourcesFolder },
        { signal, send: progress => page.send('terrainProgress', progress) },
      ),
    )
  })
  handlers.handle('cancelTerrain', () => jobs.cancel('terrainJob'))

  handlers.handle('importTerrainSources', (caller, courseId) =>
    importTerrainSources(courseId, {
      shell,
      userDataFolder,
      async scan(files) {
        const send = (progress: TerrainScanProgress) => caller.send('terrainScanProgress', progress)
        await environment.ensureTools(line =>
          send({
            stepId: 'terrain-tools',
            stepLabel: `Terrain tools: ${line}`,
            stepPercent: 0,
            overallPercent: 0,
          }),
        )
        return runTerrainScan(files, {
          scanRunnerScript: await findRunnerScript('terrain-scan-local', resourcesFolder),
          environment: (await environment.findTools()).environment,
          onProgress: send,
        })
      },
    }),
  )
  handlers.handle('deleteTerrainSource', async (_caller, path) => {
    if (typeof path !== 'string' || path === '') return
    const file = resolveInside(join(userDataFolder, 'terrain-cache'), resolve(path))
    if (file) await rm(file, { force: true }).catch(() => {})
  })

  handlers.handle('runCrownExtract', (_caller, box) => extractors.runCrownExtract(box))
  handlers.handle('runGroundCoverExtract', (caller, course) =>
    extractors.runGroundCoverExtract(course, progress => caller.send('extractProgress', progress)),
  )
  handlers.handle('runWaterEdgesExtract', (caller, course) =>
    extractors.runWaterEdgesExtract(course, progress => caller.send('extractProgress', progress)),
  )
  handlers.handle('runViewshed', (caller, request) =>
    extractors.runViewshed(request, progress => caller.send('extractProgress', progress)),
  )
  handlers.handle('cancelViewshed', () => extractors.cancelViewshed())
}
