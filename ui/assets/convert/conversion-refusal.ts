/** Why a model cannot become an asset, in whole sentences for the player. */
export class ConversionRefusal extends Error {
  override name = 'ConversionRefusal'

  constructor(readonly reasons: string[]) {
    super(reasons.join(' '))
  }
}
