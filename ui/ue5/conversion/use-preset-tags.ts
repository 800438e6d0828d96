import { useQuery } from '@tanstack/react-query'
import { loadPresetTags } from '../../../course/catalogs/surfaces/load-preset-tags'
import type { PresetTags } from '../../../course/catalogs/surfaces/shape-colours'
import type { JoinPreview } from '../../../server/types/directory-ue5'

/** For shapes that are named by a mapping preset. Most courses have none, and need no table. */
export function usePresetTags(map: JoinPreview['map']): PresetTags | undefined {
  const { data } = useQuery({
    queryKey: ['preset-tags'],
    queryFn: loadPresetTags,
    enabled: !!map?.shapes.some(({ kind }) => kind.startsWith('id:')),
    staleTime: Number.POSITIVE_INFINITY,
    meta: { quiet: true },
  })
  return data
}
