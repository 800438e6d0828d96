/** Makes engines and editor projects that the launcher takes for real ones. */
import { chmod, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const program = fileURLToPath(new URL('./unreal-editor.mjs', import.meta.url))

/** The editor scripts, each with the steps at which its job can go wrong. */
type JobSteps = {
  ue_export_course: 'start' | 'cook' | 'zip'
  ue_duplicate_course: 'start' | 'copy'
  ue_migrate_course: 'start' | 'bake'
  ue_rescue_pak: 'start' | 'capture'
  ue_apply_rescue: 'start' | 'build'
  ue_export_custom_assets: 'start' | 'meshes'
}

export const editorScripts = [
  'ue_export_course',
  'ue_duplicate_course',
  'ue_migrate_course',
  'ue_rescue_pak',
  'ue_apply_rescue',
  'ue_export_custom_assets',
] satisfies (keyof JobSteps)[]

type Trouble = {
  [Job in keyof JobSteps]?: { at: JobSteps[Job]; how: 'fail' | 'hang' | 'crash'; text?: string }
}

async function place(path: string, content: string | object): Promise<string> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, typeof content === 'string' ? content : JSON.stringify(content))
  return path
}

/** An engine folder of a version such as "5.8.2". */
export async function createEngine(folder: string, version = '5.8.2') {
  const [MajorVersion, MinorVersion, PatchVersion] = version.split('.').map(Number)
  await place(join(folder, 'Engine', 'Build', 'Build.version'), {
    MajorVersion,
    MinorVersion,
    PatchVersion,
  })
  const binaries = process.platform === 'darwin' ? 'Mac' : 'Linux'
  const editor = await place(
    join(folder, 'Engine', 'Binaries', binaries, 'UnrealEditor'),
    `#!/bin/sh\nSTAND_IN_ENGINE='${folder}' exec '${process.execPath}' '${program}' "$@"\n`,
  )
  await chmod(editor, 0o755)
  const hanging = join(folder, 'hanging.json')
  return {
    folder,
    /** What goes wrong from now on; nothing without an argument. Jobs wait at `waitsAt` till then. */
    async misbehave(trouble: Trouble & { waitsAt?: string } = {}) {
      await rm(hanging, { force: true })
      // A waiting job reads it again and again, and must never see half of it.
      await rename(
        await place(join(folder, 'next-plan.json'), trouble),
        join(folder, 'stand-in.json'),
      )
    },
    /** The processes of the job that hangs, once it does. */
    async hangingProcesses(): Promise<number[]> {
      const text = await readFile(hanging, 'utf8').catch(() => '')
      return text ? JSON.parse(text) : []
    },
  }
}

/** The scripts that the launcher hands to the editor; the stand-in knows them by name only. */
export async function placeEditorScripts(folder: string) {
  for (const script of editorScripts) await place(join(folder, `${script}.py`), '')
}

export async function createEditorProject(folder: string) {
  await place(join(folder, 'Plotwright.uproject'), '{}')
  return {
    folder,
    /** A course's plugin as the editor project's tools make it. */
    async addCourse(plugin: string, course: StandInCourse, files: Record<string, string> = {}) {
      const base = plugin.replace(/_[0-9a-f]{8}(_v\d+)?$/i, '')
      const { engineVersion, platforms, pakBytes, ...courseDefinition } = course
      const own = {
        [`${plugin}.uplugin`]: '{}',
        [`Content/DA_${base}.uasset`]: {
          engineVersion,
          platforms,
          pakBytes,
          courseDefinition: { holes: [], teeBoxes: [], ...courseDefinition },
        },
        [`Content/L_${base}.umap`]: 'map',
        ...files,
      }
      for (const [name, content] of Object.entries(own)) {
        await place(join(folder, 'Plugins', plugin, name), content)
      }
    },
  }
}

export interface StandInCourse {
  courseId: string
  courseName: string
  engineVersion?: string
  /** What it is cooked for: by default Windows and Linux. */
  platforms?: string[]
  /** Makes every package this much larger. */
  pakBytes?: number
}
