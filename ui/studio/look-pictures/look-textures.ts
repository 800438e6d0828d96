/** Small seamless pictures of turf, sand, soil and rock, painted by `scripts/look-pictures.mjs`. */
export type LookTextureGroup = 'turf' | 'sand' | 'desert' | 'rocks'

const addresses = import.meta.glob<string>('./*/*.webp', {
  eager: true,
  query: '?url',
  import: 'default',
})
const lookTextures = new Map(Object.entries(addresses))

/** The address of a picture, if there is one. */
export const lookTexture = (group: LookTextureGroup, id: string): string | undefined =>
  lookTextures.get(`./${group}/${id}.webp`)
