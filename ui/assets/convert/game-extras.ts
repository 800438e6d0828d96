import type { Property } from '@gltf-transform/core'
import { assetExtrasKey } from '../../../course/sources/map/custom-assets'

/** What a part of a model says in the game's own words, as the Blender add-on writes them. */
export function gameExtrasOf(property: Property | null | undefined): Record<string, unknown> {
  const data = property?.getExtras()[assetExtrasKey]
  return typeof data === 'object' && data !== null ? (data as Record<string, unknown>) : {}
}
