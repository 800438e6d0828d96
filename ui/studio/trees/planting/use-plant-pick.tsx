import { useMemo } from 'react'
import type { LayerPick } from '../../../editor/editor-inputs'
import { pickText } from './picked-plants'
import { PlantFields } from './plant-fields'
import { severalTitle } from './plant-sizes'
import type { Plants } from './plant-store'

const fields = <PlantFields />

/** The picked trees and rocks, as the map editor shows them. It is drawn again with each new answer. */
export function usePlantPick({ plants, tools, store }: Plants): LayerPick | null {
  const { picked, error } = tools
  const [first] = plants
  const isOne = plants.length === 1
  const treeCount = plants.filter(({ kind }) => kind === 'tree').length
  const title = isOne ? first!.title : severalTitle(treeCount, plants.length - treeCount)
  const origin = isOne ? first!.origin : null
  const key = useMemo(() => pickText(plants, picked), [plants, picked])
  return useMemo(
    () =>
      key
        ? {
            key,
            title,
            origin,
            error,
            fields,
            onDuplicate: store.duplicate,
            onDelete: store.remove,
            onDeselect: store.deselect,
          }
        : null,
    [key, title, origin, error, store],
  )
}
