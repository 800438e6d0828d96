import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { startStandIn } from '../dev/stand-in/start'
import {
  createEditorProject,
  createEngine,
  placeEditorScripts,
} from '../dev/stand-in-editor/create'
import { newHome, startLauncher } from './launcher'

/** A player's machine with an Unreal engine and the editor project, to start the launcher on. */
export async function machineWithEditor() {
  const server = await startStandIn({ port: 0 })
  onTestFinished(() => server.close())
  const home = await newHome()
  const engine = await createEngine(join(home, 'UE_5.8'))
  const project = await createEditorProject(join(home, 'Plotwright'))
  // The launcher looks for them where it is started.
  await placeEditorScripts(join(home, 'resources', 'ue5-python'))
  const data = join(home, '.config', 'tesk-golf-launcher-local')
  await mkdir(data, { recursive: true })
  const settings = { installDir: project.folder, enginePathOverride: engine.folder }
  await writeFile(join(data, 'settings.json'), JSON.stringify(settings))
  return {
    server,
    home,
    engine,
    project,
    start: () =>
      startLauncher({
        home,
        folder: home,
        environment: { TESKGOLF_API_URL: server.address, GAME_FEED_URL: `${server.address}/feed` },
      }),
  }
}
