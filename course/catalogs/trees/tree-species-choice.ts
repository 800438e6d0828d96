/**
 * Which of the game's species a tree becomes. The draw is seeded by a text of
 * the tree, so the same tree always becomes the same species.
 */
import { memoizeLatest } from '../../basics/memoize-latest'
import { textHash } from '../../geometry/text-hash'
import type { MixShare } from './regional-planting-mixes'
import { createEvenDraw, sizeFitFilter } from './species-sizes'
import { familyWords, parseTreeMix, pickWeighted } from './tree-mix'
import { speciesById, vegetationCatalog } from './vegetation-catalog'

type Pool = readonly Readonly<MixShare>[]

/**
 * What grows at a tree point or in a tree area: a species id, a mesh id (also after "exact:"), a
 * "mix:" or a "family:" text. Any other text leaves the choice to the course's mix.
 */
export type TreeChoiceText = string

interface TreeForm {
  leafType?: string | null
  broadleafForm?: boolean
  heightM?: number | null
  crownM?: number | null
  onTurf?: boolean
}

export interface SpeciesRequest extends TreeForm {
  seed: string
  choice?: TreeChoiceText | null
  family?: string | null
}

/** What the choice reads of a tree. */
export interface SpeciesTree extends TreeForm {
  /** Tile row, tile column, north step and east step, joined by ":". */
  id: string
  species?: string | null
  osm?: { type: 'node' | 'way'; id: number } | null
  group?: string | null
}

const coniferWords = ['pine', 'spruce', 'fir', 'cypress', 'hemlock', 'cedar', 'cryptomeria']
const desertShrubWords = [
  'greasewood',
  'joshua',
  'rabbitbrush',
  'saltbush',
  'deadshrub',
  'saguaro',
  'pricklypear',
  'yucca',
  'agave',
  'desertgrass',
  'calotropis',
  'aerva',
]

export const isConifer = wordTest(coniferWords)
export const isPalm = wordTest(['palm'])
export const isDesertShrub = wordTest(desertShrubWords)

/** Answers for the known species are looked up: choosing asks for each tree and species. */
function wordTest(lowerCaseWords: readonly string[]): (species: string) => boolean {
  const matching = new Set(
    [...speciesById.keys()].filter(species => holdsWord(species, lowerCaseWords)),
  )
  return species =>
    matching.has(species) || (!speciesById.has(species) && holdsWord(species, lowerCaseWords))
}

function holdsWord(species: string, lowerCaseWords: readonly string[]): boolean {
  const id = species.toLowerCase()
  return lowerCaseWords.some(word => id.includes(word))
}

/** Every tree and shrub at equal weight. */
export const allTreeEntries: Pool = vegetationCatalog
  .filter(species => species.kind !== 'plant')
  .map(({ id }) => ({ species: id, weight: 1 }))

const speciesByMesh = new Map(
  vegetationCatalog.flatMap(({ id, variants }) => variants.map(variant => [variant.id, id])),
)

/** A number in [0, 1). */
export function seedFraction(text: string): number {
  let hash = textHash(text)
  hash = Math.imul(hash ^ (hash >>> 16), 2246822507)
  hash ^= hash >>> 13
  return (hash >>> 0) / 2 ** 32
}

/** The seed of a tree known only by its place. */
export function lonLatSeed(lon: number, lat: number): string {
  // Not Math.round, which would lose the sign of "-0.0" and round ties differently.
  return `${lon.toFixed(1)},${lat.toFixed(1)}`
}

// All trees of a wood bring the same text, one after the other.
const mixOfChoice = memoizeLatest((text: string): Pool => parseTreeMix(text))

function pickable(pool: Pool): Pool {
  const known = (entry: Readonly<MixShare>) => entry.weight > 0 && speciesById.has(entry.species)
  return pool.every(known) ? pool : pool.filter(known)
}

/** The passing entries, else those of the whole catalog; none when nothing passes. */
function narrowEntries(pool: Pool, test: (species: string) => boolean): Pool | undefined {
  const passing = (entries: Pool) => {
    const kept = entries.filter(entry => test(entry.species))
    return kept.length > 0 ? kept : undefined
  }
  return passing(pool) ?? passing(allTreeEntries)
}

/** The one species that a choice names, if it leaves nothing to draw. */
export function singleSpeciesOf(choice: TreeChoiceText | null | undefined): string | undefined {
  const text = choice?.trim()
  if (!text) return undefined
  if (speciesById.has(text)) return text
  if (text.startsWith('mix:')) {
    const entries = mixOfChoice(text)
    return entries.length === 1 ? entries[0]!.species : undefined
  }
  return speciesByMesh.get(text.startsWith('exact:') ? text.slice('exact:'.length).trim() : text)
}

interface SpeciesWish {
  /** In lower case. */
  words: string[]
  onTurf: boolean
  leafType: string
  broadleafForm: boolean
}

function entriesFor({ words, onTurf, leafType, broadleafForm }: SpeciesWish, pool: Pool): Pool {
  let entries = pool
  const narrow = (test: (species: string) => boolean) => {
    entries = narrowEntries(entries, test) ?? entries
  }
  if (words.length > 0) narrow(species => holdsWord(species, words))
  else if (onTurf) narrow(species => !isDesertShrub(species))

  if (leafType === 'needleleaved') narrow(isConifer)
  if (leafType === 'broadleaved') narrow(species => !isConifer(species))
  if (broadleafForm) narrow(species => !isConifer(species) && !isPalm(species))
  return entries
}

// The catalog never changes, and the trees of a course share a few wishes.
const catalogDraws = new Map<string, ReturnType<typeof createEvenDraw>>()
const mostWishes = 1000

function catalogDrawFor(wish: SpeciesWish) {
  const key = JSON.stringify(wish)
  let draw = catalogDraws.get(key)
  if (!draw) {
    if (catalogDraws.size >= mostWishes) catalogDraws.clear()
    draw = createEvenDraw(entriesFor(wish, allTreeEntries).map(entry => entry.species))
    catalogDraws.set(key, draw)
  }
  return draw
}

/** An empty pool stands for every tree and shrub. */
export function chooseSpecies(request: SpeciesRequest, pool: Pool): string | undefined {
  const choice = request.choice?.trim() ?? ''
  const single = singleSpeciesOf(choice)
  if (single) return single

  const fraction = seedFraction(request.seed)
  const pick = (entries: Pool) =>
    pickWeighted(sizeFitFilter(pickable(entries), request.heightM, request.crownM), fraction)
  if (choice.startsWith('mix:')) {
    const picked = pick(mixOfChoice(choice))
    if (picked) return picked
  }

  const family = request.family?.trim()
  const words = [...familyWords(choice), ...(family ? [family] : [])].map(word =>
    word.toLowerCase(),
  )
  const wish = {
    words,
    onTurf: request.onTurf ?? false,
    leafType: request.leafType?.trim().toLowerCase() ?? '',
    broadleafForm: request.broadleafForm ?? false,
  }
  return pool.length > 0
    ? pick(entriesFor(wish, pool))
    : catalogDrawFor(wish)(fraction, request.heightM, request.crownM)
}

/** The tree's own species, else the one drawn for it. */
export function treeSpeciesOf(tree: SpeciesTree, pool: Pool): string | undefined {
  if (tree.species) return tree.species
  const [, , yq, xq] = tree.id.split(':')
  const { group, leafType, broadleafForm, heightM, crownM, onTurf } = tree
  const seed = tree.osm ? `${tree.osm.type}/${tree.osm.id}:${xq}:${yq}` : tree.id
  return chooseSpecies(
    { seed, family: group, leafType, broadleafForm, heightM, crownM, onTurf },
    pool,
  )
}

export function mixHasSpecies(species: string | null | undefined, pool: Pool): boolean {
  return !!species && pool.some(entry => entry.species === species && entry.weight > 0)
}
