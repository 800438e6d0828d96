/** Sets right what the importer makes of a file's unit and of the side that is up. */
import { identity, type Matrix, scaling } from './matrix'
import type { ModelFormat } from './picked-files'

/** From z up to y up. */
const upright: Matrix = [1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1]

export function importedFrame(format: ModelFormat, bytes: Uint8Array): Matrix {
  // The player says the unit. The importer has scaled by the declared one already.
  if (format === 'dae') return scaling(1 / colladaUnit(bytes))
  // It reads which axis is up, and forgets it.
  if (format === 'fbx' && fbxUpAxis(bytes) === 2) return upright
  return identity
}

/** Both stand near the top of their files. */
const headText = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes.subarray(0, 65_536))

function colladaUnit(bytes: Uint8Array): number {
  const [, metres] = /<unit\b[^>]*\bmeter\s*=\s*["']([^"']+)["']/.exec(headText(bytes)) ?? []
  const unit = Number(metres)
  return unit > 0 ? unit : 1
}

function fbxUpAxis(bytes: Uint8Array): number | undefined {
  const text = headText(bytes)
  const written = /"UpAxis"[^\n]*,\s*(\d)/.exec(text)
  if (written) return Number(written[1])
  // A binary file names the property and its type, and marks the number by an `I`.
  const stored = /UpAxisS.{4,48}?I(.)\0{3}/s.exec(text)
  return stored?.[1]?.charCodeAt(0)
}
