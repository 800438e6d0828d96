/** What the server reads out of uploaded models and pictures. */
import { readAssetExtras } from '../../../server/asset-extras'
import { Refusal } from '../refusal'

const refusal = (reason: string) => new Refusal(400, reason, 'asset_refused', { reasons: [reason] })

export function describeModel(bytes: Uint8Array) {
  const extras = readAssetExtras(bytes)
  if (!extras) throw refusal('The file is no converted model.')
  const { size, lods, surfaceType, materials } = extras
  const lodTriangles = lods.map(({ triangles }) => triangles)
  if (!lodTriangles[0]) throw refusal('There is nothing solid in the model.')
  return { size, lodTriangles, surfaceType, materials }
}

export function readPictureSize(bytes: Uint8Array) {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (file.length < 24 || file.toString('latin1', 1, 4) !== 'PNG') {
    throw refusal('The file is no PNG picture.')
  }
  return { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
}
