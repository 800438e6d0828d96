/** Runs the program that reads where elevation files lie and which heights they hold. */
import { mkdtemp, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ImportedTerrainFile, TerrainScanProgress } from '../../../bridge/types/terrain'
import type { ChildEnvironment } from '../environment/environment-layout'
import { removeTempDir } from '../temp-dirs'
import { runMarkedProgram } from './marked-program'
import { progressOf } from './run-terrain'

export type FileToScan = Pick<ImportedTerrainFile, 'fileId' | 'fileName' | 'filePath' | 'edition'>

/**
 * Hands the list over in a file and takes the findings from the program's last result message. The
 * entries are returned as the program sent them, without a check of their fields.
 */
export async function runTerrainScan(
  files: readonly FileToScan[],
  options: {
    scanRunnerScript: string
    environment: ChildEnvironment
    signal?: AbortSignal
    onProgress?: (progress: TerrainScanProgress) => void
  },
): Promise<ImportedTerrainFile[]> {
  // No files means no folder and no program.
  if (files.length === 0) return []
  const { signal, onProgress } = options
  const folder = await mkdtemp(join(options.environment.TMPDIR, 'qz-terrain-scan-'))
  let found: unknown
  try {
    const payloadFile = join(folder, 'scan-payload.json')
    await writeFile(payloadFile, JSON.stringify({ files }))
    await runMarkedProgram({
      name: 'terrain scan runner',
      script: options.scanRunnerScript,
      args: ['--payload', payloadFile],
      marker: '__QZTERRAINSCAN__',
      logPrefix: '[terrain-scan]',
      environment: options.environment,
      ...(signal && { signal }),
      onMessage(message) {
        if (message.type === 'result') found = message.files
        if (message.type !== 'progress') return
        // The detail text is taken off, since only the step and its percentages are passed on
        // here.
        const { stepDetail: _, ...progress } = progressOf(message.progress)
        onProgress?.(progress)
      },
    })
  } finally {
    // The findings arrive as a message and not as a file, so the folder can go after success and
    // failure alike.
    await removeTempDir(folder)
  }
  // A program that ends without a list of files yields an empty one, not an error.
  return Array.isArray(found) ? found : []
}
