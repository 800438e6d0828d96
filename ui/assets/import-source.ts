/** What the player picked to import: a model and the files that lie beside it. */
import type { ModelFile } from './convert/convert-types'
import { findModelFile } from './convert/picked-files'

export type ImportSource = {
  /** The file that the import is about. */
  name: string
  files: ModelFile[]
}

export const modelFileTypes = '.glb,.gltf,.fbx,.obj,.dae,.bin,.png,.jpg,.jpeg,.webp,.mtl,.tga'

export async function readImportSource(picked: File[]): Promise<ImportSource> {
  const files = await Promise.all(
    picked.map(async file => ({
      name: file.name,
      bytes: new Uint8Array(await file.arrayBuffer()),
    })),
  )
  return { name: (findModelFile(files) ?? files[0]!).name, files }
}
