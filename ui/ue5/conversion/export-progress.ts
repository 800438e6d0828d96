/** How far the editor is with exporting a player's own meshes, as its log tells. */

export type ExportProgress = {
  /**
   * exportWords has a record with a text for each stage, so a new stage won't compile until it has
   * one there.
   */
  stage: 'starting' | 'opening' | 'loading' | 'scanning' | 'meshes' | 'written'
  /**
   * Set with the scanning stage and carried along by the later ones, since each step copies the
   * progress before it.
   */
  actors?: number
  creators?: number
  /**
   * Counts from 1 and names the mesh being exported, not the number of finished ones.
   */
  meshDone?: number
  meshTotal?: number
  mesh?: string
}

export const exportStarting: ExportProgress = { stage: 'starting' }

/** The first reader that knows the line decides. */
export function afterExportLine(progress: ExportProgress, line: string): ExportProgress {
  // Tested first, so a mesh name that contains one of the markers below can't change the stage.
  // "PY_CUSTOM_ASSETS_MESH 2/5 Starter hut " gives 2, 5 and, once trimmed, "Starter hut".
  const mesh = /PY_CUSTOM_ASSETS_MESH (\d+)\/(\d+) (.*)$/.exec(line)
  if (mesh) {
    const [, done, total, name] = mesh
    return {
      ...progress,
      stage: 'meshes',
      meshDone: Number(done),
      meshTotal: Number(total),
      mesh: name!.trim(),
    }
  }
  // The colon right after the marker keeps the STEP, MESH and OK lines from matching here.
  const found = /PY_CUSTOM_ASSETS: (\d+) actors, (\d+) the creator/.exec(line)
  if (found) {
    return { ...progress, stage: 'scanning', actors: Number(found[1]), creators: Number(found[2]) }
  }
  if (line.includes('PY_CUSTOM_ASSETS_OK')) return { ...progress, stage: 'written' }
  if (line.includes('PY_CUSTOM_ASSETS_STEP loading')) return { ...progress, stage: 'loading' }
  if (line.includes('PY_CUSTOM_ASSETS_STEP opening')) return { ...progress, stage: 'opening' }
  // An unknown line gives back the very same object, so a comparison by identity sees no change.
  return progress
}

export function exportWords({ stage, ...counts }: ExportProgress): string {
  // The defaults matter because the texts for all stages are built on every call, whichever one is
  // returned.
  const { actors = 0, creators = 0, meshDone = 0, meshTotal = 0, mesh } = counts
  const words: Record<ExportProgress['stage'], string> = {
    starting: 'Starting Unreal Engine in the background (its first start can take a few minutes)',
    opening: "Opening your course's map",
    loading: 'Loading its actors',
    scanning: `Found ${actors} actors, ${creators} of them yours`,
    meshes: `Exporting ${mesh || 'a mesh'} (${meshDone} of ${meshTotal})`,
    written: 'Exported',
  }
  return words[stage]
}

/** From 0 to 1; null while nobody can say. */
export function exportShare({ stage, meshDone = 0, meshTotal }: ExportProgress): number | null {
  if (stage === 'written') return 1
  // The current mesh isn't counted as done: mesh 2 of 5 gives (2 - 1) / 5 = 0.2. A total that is
  // missing or 0 gives null, which also avoids dividing by zero.
  return stage === 'meshes' && meshTotal ? (meshDone - 1) / meshTotal : null
}
