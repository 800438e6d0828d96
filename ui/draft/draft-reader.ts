/** Works out what pages show of a draft. Each part is made anew only when what it tells of changed. */

import { memoizeLatest } from '../../course/basics/memoize-latest'
import { assetIdOf } from '../../course/catalogs/look/pin-flag-look'
import {
  type CardRowLabels,
  cardRowLabels,
  type DraftRowLabels,
} from '../../course/draft/card/card-rows'
import type { DraftLine } from '../../course/draft/changes/draft-change'
import {
  countLines,
  createLineReader,
  draftBlockers,
  mapEditsOf,
} from '../../course/draft/content/draft-lines'
import { describeMapEdits, type MapChangeSummary } from '../../course/draft/words/map-edit-words'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import { noSources } from '../../course/sources/document/sources-update'
import { canBuildTerrainLocally } from '../frame/bridge'
import type { DraftState } from './draft-state'

export type DraftReading = {
  rowLabels: DraftRowLabels
  lines: readonly DraftLine[]
  unnamed: number
  readonly count: number
  /** What the map's edits come to, shape by shape; null while no map is open. */
  readonly shapeChanges: readonly MapChangeSummary[] | null
  readonly blockers: string[]
}

export function createDraftReader() {
  const readLabels = memoizeLatest(cardRowLabels)
  const withNames = memoizeLatest(
    (
      labels: CardRowLabels,
      lookShown: DraftRowLabels['lookShown'],
      assetNames: ReadonlyMap<string, string>,
    ): DraftRowLabels => ({
      ...labels,
      ...(lookShown && { lookShown }),
      ...(assetNames.size > 0 && { assetNames }),
    }),
  )
  const readLines = createLineReader()
  const count = memoizeLatest(countLines)
  const mapEdits = memoizeLatest(mapEditsOf)
  const readShapes = memoizeLatest(describeMapEdits)
  const blockers = memoizeLatest(draftBlockers)

  return ({ content, card, mapContext, builtFootprint, assetNames }: DraftState): DraftReading => {
    const labels = readLabels(card, content.editedCells, content.addedRows)
    const { lines, unnamed } = readLines(content, labels)
    const shapesOf = (sources: PreparedSources) => readShapes(sources, mapEdits(content.map))
    return {
      rowLabels: withNames(labels, mapContext?.lookShown, assetNames),
      lines,
      unnamed,
      get count() {
        return count(lines) + shapesOf(mapContext?.sources ?? noSources).length
      },
      get shapeChanges() {
        return mapContext && shapesOf(mapContext.sources)
      },
      get blockers() {
        return blockers(
          content,
          unnamed,
          builtFootprint,
          canBuildTerrainLocally(),
          labels.teeNames,
          mapContext?.layouts,
        )
      },
    }
  }
}

/** The pictures on flags that changes of the look may speak of. */
export function flagLogoAssets({ content, mapContext }: DraftState): string[] {
  const field = 'pinFlag:logo'
  const edit = content.look.get(field)
  const values = [edit?.value, edit?.from, mapContext?.lookShown?.[field]]
  return values.flatMap(value => (value && assetIdOf(value)) || [])
}
