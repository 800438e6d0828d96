/** All that the search for Blender and the installation of the add-on know of the machine. */
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { exists } from '../../files/exists'
import type { HostContext } from '../../host-context'
import { runProgram } from '../../processes/run-program'

export interface BlenderEnvironment {
  platform: NodeJS.Platform
  env: Record<string, string | undefined>
  home: string
  run(program: string, args: string[], timeLimitMs: number): Promise<ToolResult>
  /** The folder of the add-on that comes with the launcher, if one does. */
  addonSource(): Promise<string | undefined>
}

export interface ToolResult {
  /** Null when the tool did not start or had to be stopped: `error` then says why. */
  code: number | null
  stdout: string
  stderr: string
  error?: string
}

export const addonName = 'teskgolf_assets'
export const addonFiles = ['__init__.py', 'budgets.py']

const largestOutput = 16 * 1024 * 1024

export async function runTool(
  program: string,
  args: string[],
  timeLimitMs: number,
): Promise<ToolResult> {
  const end = await runProgram(program, args, {
    signal: AbortSignal.timeout(timeLimitMs),
    outputLimit: largestOutput,
  })
  const { how, code, output: stdout, errors: stderr } = end
  if (how === 'exited') return { code, stdout, stderr }
  const error = how === 'not started' ? stderr : 'it ran too long and was stopped'
  return { code: null, stdout, stderr, error }
}

export function blenderEnvironment({
  resourcesFolder,
  identity,
}: Pick<HostContext, 'resourcesFolder' | 'identity'>): BlenderEnvironment {
  return {
    platform: process.platform,
    env: process.env,
    home: homedir(),
    run: runTool,
    async addonSource() {
      // A packaged launcher has its own, or none: what lies around it may be anybody's.
      const workspaces = identity.packaged ? [] : workspacesAround()
      const folders = [
        join(resourcesFolder, 'blender-addon', addonName),
        ...workspaces.map(folder => join(folder, 'Tools', 'Blender', addonName)),
      ]
      for (const folder of folders) {
        const files = await Promise.all(addonFiles.map(file => exists(join(folder, file))))
        if (!files.includes(false)) return folder
      }
      return undefined
    },
  }
}

/** Where the makers' other tools may lie beside this program's source. */
function workspacesAround(): string[] {
  const programFolder = dirname(fileURLToPath(import.meta.url))
  const parents = [0, 1, 2, 3, 4, 5].map(up => resolve(programFolder, ...Array(up).fill('..')))
  return [...parents, resolve(), resolve('..')]
}
