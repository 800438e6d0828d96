/** Which of the picked files is the model, and where it finds those it names. */
import type { ModelFile } from './convert-types'

const modelFormats = ['glb', 'gltf', 'fbx', 'obj', 'dae'] as const

export type ModelFormat = (typeof modelFormats)[number]

export function modelFormatOf(fileName: string): ModelFormat | undefined {
  const extension = /\.([^.]+)$/.exec(fileName)?.[1]?.toLowerCase()
  return modelFormats.find(format => format === extension)
}

export function findModelFile<File extends { name: string }>(files: File[]): File | undefined {
  return files.find(({ name }) => modelFormatOf(name))
}

/** Models name their files as they lay on the maker's disk, or as a part of an address. */
export function baseNameOf(uri: string): string {
  const name = uri.split(/[\\/]/).at(-1)!
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

export function findCompanion(files: ModelFile[], uri: string): ModelFile | undefined {
  const wanted = baseNameOf(uri).toLowerCase()
  return files.find(({ name }) => baseNameOf(name).toLowerCase() === wanted)
}
