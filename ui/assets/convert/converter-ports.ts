/** What the conversion needs of the place it runs in. */
import type { MeshoptDecoder, MeshoptSimplifier } from 'meshoptimizer'

/** Colours are seen, and packed more tightly than what is calculated with. */
export type TextureKind = 'color' | 'normal' | 'data'

export type EncodedTexture = { data: Uint8Array; width: number; height: number }

export type Picture = { bytes: Uint8Array; mimeType: string }

type ImportedFile = { GetPath(): string; GetContent(): Uint8Array }

export type ModelImporter = {
  FileList: new () => { AddFile(name: string, bytes: Uint8Array): void }
  ConvertFileList(
    files: object,
    format: 'gltf2',
  ): {
    IsSuccess(): boolean
    FileCount(): number
    GetFile(index: number): ImportedFile
  }
}

export type ConverterPorts = {
  simplifier(): Promise<typeof MeshoptSimplifier>
  meshoptDecoder(): Promise<typeof MeshoptDecoder>
  dracoEncoder(): Promise<object>
  dracoDecoder(): Promise<object>
  assimp(): Promise<ModelImporter>
  /** A KTX2 file whose sides are powers of two. */
  encodeTexture(picture: Picture, kind: TextureKind, maxSize: number): Promise<EncodedTexture>
  /** A small picture that any program can show. */
  shrinkPicture(picture: Picture, maxSize: number): Promise<Picture>
  contentKey(bytes: Uint8Array): string
}
