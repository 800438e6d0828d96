/** Why a model was not converted, in sentences for the player. */
export class AssetConvertError extends Error {
  override name = 'AssetConvertError'

  constructor(readonly reasons: string[]) {
    super(reasons[0] ?? "The asset couldn't be converted.")
  }
}
