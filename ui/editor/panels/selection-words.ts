/** What the selected shapes are called. */
import { landmarkTypeOf } from '../../../course/layout/areas/landmarks-layer'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { isCustomAssetTags, libraryObjectOf } from '../../../course/sources/map/placed-objects'
import { surfaceLabel } from './surface-options'

type Noun = readonly [singular: string, plural: string]

const selectionNouns: ReadonlyMap<string, Noun> = new Map<string, Noun>([
  ['houses', ['building', 'buildings']],
  ['road', ['road', 'roads']],
  ['path', ['path', 'paths']],
  ['steps', ['flight of steps', 'flights of steps']],
  ['fence', ['fence', 'fences']],
  ['landcover', ['piece of ground cover', 'pieces of ground cover']],
  ['bridge', ['bridge', 'bridges']],
  ['hazard', ['penalty area', 'penalty areas']],
  ['out_of_bounds', ['out-of-bounds line', 'out-of-bounds lines']],
])

/** In a step of the studio, the settings of these surfaces have a card of their own. */
export const ownCardSurfaces: ReadonlySet<string> = new Set(selectionNouns.keys())

export function surfaceNounSingular(surface: string): string {
  const noun = selectionNouns.get(surface)
  if (noun) return noun[0]
  const label = surfaceLabel(surface).toLowerCase()
  return /[a-rt-z]s$/.test(label) && !label.endsWith('bounds') ? label.slice(0, -1) : label
}

/** "This flight of steps", "These 3 custom assets" */
export function selectionPhrase(
  surface: string | undefined,
  shapes: readonly LayoutFeature[],
): string {
  const [singular, plural] = selectionNoun(surface, shapes)
  return shapes.length > 1 ? `These ${shapes.length} ${plural}` : `This ${singular}`
}

function selectionNoun(surface: string | undefined, shapes: readonly LayoutFeature[]): Noun {
  const areAll = (test: (shape: LayoutFeature) => boolean) =>
    shapes.every(shape => shape.renderType === 'point' && test(shape))
  if (areAll(({ osmTags }) => isCustomAssetTags(osmTags))) return ['custom asset', 'custom assets']
  if (areAll(({ osmTags }) => !!libraryObjectOf(osmTags))) return ['object', 'objects']
  if (areAll(shape => !!landmarkTypeOf(shape))) return ['landmark', 'landmarks']
  return selectionNouns.get(surface ?? '') ?? ['shape', 'shapes']
}
