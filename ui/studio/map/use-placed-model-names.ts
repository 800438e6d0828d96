import { useMemo } from 'react'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import { isCustomAssetTags } from '../../../course/sources/map/placed-objects'
import { useResolvedAssets } from '../../assets/asset-queries'

const noFeatures: LayoutDocument['features'] = []

/** By shape, what the players who brought the models have called them. */
export function usePlacedModelNames({
  features = noFeatures,
}: Partial<Pick<LayoutDocument, 'features'>> = {}): ReadonlyMap<string, string> {
  const placed = useMemo(
    () =>
      features.flatMap(({ id, osmTags }) =>
        isCustomAssetTags(osmTags) ? [{ id, asset: osmTags!.assetId!.toLowerCase() }] : [],
      ),
    [features],
  )
  const { data: assets } = useResolvedAssets(placed.map(({ asset }) => asset))
  return useMemo(
    () =>
      new Map(
        placed.flatMap(({ id, asset }) => {
          const name = assets?.get(asset)?.name
          return name ? [[id, name]] : []
        }),
      ),
    [placed, assets],
  )
}
