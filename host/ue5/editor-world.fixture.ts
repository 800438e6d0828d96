import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { readBuildConfig } from '../../bridge/build-config'
import type {
  EventName,
  EventPayload,
  RequestAnswer,
  RequestArgs,
  RequestName,
} from '../../bridge/operations'
import type { LauncherSettings } from '../../bridge/types/settings'
import { startStandIn } from '../../dev/stand-in/start'
import { publishedCourseId } from '../../dev/stand-in/world/course/course'
import * as standIn from '../../dev/stand-in-editor/create'
import { createHandlers } from '../handlers'
import type { HostContext } from '../host-context'
import { registerOperations } from '../register-operations'
import { createHostJobs } from '../state/host-jobs'

/** The course that the stand-in server knows as published, and its first plugin. */
export const courseId = publishedCourseId
export const plugin = `Pine_Hill_${courseId.slice(0, 8)}`

/** The host's operations over an editor, a project and a server that stand in for the real ones. */
export async function editorWorld(settings: Partial<LauncherSettings> = {}) {
  const root = await mkdtemp(join(tmpdir(), 'editor-'))
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  vi.stubEnv('HOME', root)
  const server = await startStandIn({ port: 0 })
  onTestFinished(async () => {
    vi.restoreAllMocks()
    vi.unstubAllEnvs()
    await server.close()
    await rm(root, { recursive: true, force: true, maxRetries: 5 })
  })
  const engine = await standIn.createEngine(join(root, 'UE_5.8'))
  const project = await standIn.createEditorProject(join(root, 'Plotwright'))
  await standIn.placeEditorScripts(join(root, 'resources', 'ue5-python'))
  const auth = { apiBaseUrl: `${server.address}/`, accessToken: 'stand-in-player-1' }

  const current = {
    installDir: project.folder,
    enginePathOverride: engine.folder,
    ...settings,
  } as LauncherSettings
  /** As a launcher does when it is started: nothing but the files is left of the one before. */
  const start = () => {
    const handlers = createHandlers()
    const events: { name: EventName; payload: unknown }[] = []
    const host = {
      identity: { name: 'test', version: '1', packaged: true },
      buildConfig: readBuildConfig({}),
      userDataFolder: join(root, 'data'),
      resourcesFolder: join(root, 'resources'),
      settings: { getSettings: async () => current, saveSettings: async () => current },
      jobs: createHostJobs(),
      shell: { handleScheme() {}, on() {} },
      sendToEveryWindow: () => {},
    } as unknown as HostContext
    registerOperations(handlers.table, host)
    const caller = {
      send: (name: string, payload: unknown) =>
        void events.push({ name: name as EventName, payload }),
    }
    return {
      jobs: host.jobs,
      call: <K extends RequestName>(name: K, ...args: RequestArgs<K>) =>
        handlers.call(caller, name, args) as Promise<RequestAnswer<K>>,
      eventsOf: <K extends EventName>(name: K) =>
        events.filter(event => event.name === name).map(event => event.payload as EventPayload<K>),
    }
  }
  return {
    root,
    engine,
    project,
    server,
    auth,
    settings: current,
    start,
    ...start(),
    plugins: async (folder = project.folder) =>
      (await readdir(join(folder, 'Plugins')).catch(() => [])).sort(),
    read: (...path: string[]) => readFile(join(project.folder, ...path), 'utf8'),
  }
}
