/** Sums up what was edited in the running game for the list of changes. */

import { capitalise, countNoun } from '../../basics/word-forms'
import type { LayerChange, ShapeRow, ShapeSettingChange } from '../changes/draft-change'
import { shapeSettingNouns } from '../words/draft-change-words'
import type { ChangeItem, ChangeRowHead } from './change-list'

export type GameEditEntry = {
  row: ChangeRowHead
  item: ChangeItem
  /** Whether the entry tells of a change. */
  covers(change: LayerChange): boolean
}

const groundRow = { id: 'made-in-game:ground', title: 'Ground reshaped in the game' }
const settingsRow = {
  id: 'made-in-game:shape-settings',
  title: 'Shape settings set in the game',
}

const isSetting = (change: LayerChange): change is ShapeSettingChange =>
  change.op === 'shapeSetting'

const rowName = ({ table, id, ref }: ShapeRow) => `${table}/${id ?? ref ?? ''}`

export function gameEditEntries(changes: readonly LayerChange[]): GameEditEntry[] {
  const blocks = new Set(
    changes.flatMap(change => (change.op === 'groundBlock' ? [`${change.row}:${change.col}`] : [])),
  )
  const shapes = new Map<string, Set<string>>()
  for (const { attribute, row } of changes.filter(isSetting)) {
    shapes.set(attribute, (shapes.get(attribute) ?? new Set()).add(rowName(row)))
  }

  const entries = [...shapes].map(([attribute, rows]): GameEditEntry => {
    const noun = capitalise(shapeSettingNouns.get(attribute) ?? 'a setting')
    return {
      row: settingsRow,
      item: { id: `game:setting:${attribute}`, text: `${noun}: ${countNoun(rows.size, 'shape')}` },
      covers: change => isSetting(change) && change.attribute === attribute,
    }
  })
  if (blocks.size > 0) {
    entries.unshift({
      row: groundRow,
      item: { id: 'game:ground', text: `${groundRow.title}: about ${areaText(blocks.size)}` },
      covers: change => change.op === 'groundBlock',
    })
  }
  return entries
}

const blockArea = 16

function areaText(blocks: number): string {
  const area = blocks * blockArea
  const shown = area < 100 ? area : Number(area.toPrecision(2))
  return `${shown.toLocaleString('en-US')} m²`
}
