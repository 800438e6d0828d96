/** Lays a draft's rock edits onto the rocks of a course. */
import type { LatLon } from '../../geometry/point'
import { sameSpot } from '../../geometry/same-spot'
import type { DraftChange } from '../changes/draft-change'

export type RockRecord = LatLon & {
  /** Null for a rock that was laid with the course. */
  id: string | null
  diameterM: number
  heightM: number
  yawDeg: number
  kind?: string
  lengthM?: number
  source: string
  sourceRef?: string | null
}

/** Names a rock also when it has no id. */
export const rockKey = ({ id, sourceRef, lon, lat }: RockRecord): string =>
  id ?? `laid:${sourceRef ?? ''}:${lon.toFixed(7)},${lat.toFixed(7)}`

export function applyRockEdits(
  rocks: readonly RockRecord[],
  changes: readonly DraftChange[],
): RockRecord[] {
  let edited = [...rocks]
  const change = (id: string, fields: Partial<RockRecord>) => {
    edited = edited.map(rock => (rock.id === id ? { ...rock, ...fields } : rock))
  }
  for (const { edit } of changes.filter(one => one.op === 'rock')) {
    switch (edit.op) {
      case 'add': {
        const { ref: id, lon, lat, diameterM, heightM, yawDeg = 0, kind = 'boulder' } = edit
        const placed = { source: 'player', sourceRef: null }
        edited.push({ id, lon, lat, diameterM, heightM, yawDeg, kind, ...placed })
        break
      }
      case 'removeLaid':
        edited = edited.filter(
          rock =>
            rock.id !== null || (rock.sourceRef ?? '') !== edit.sourceRef || !sameSpot(rock, edit),
        )
        break
      case 'remove':
        edited = edited.filter(({ id }) => id !== edit.id)
        break
      case 'size':
        change(edit.id, { diameterM: edit.diameterM, heightM: edit.heightM })
        break
      case 'move':
        change(edit.id, { lon: edit.lon, lat: edit.lat })
    }
  }
  return edited
}
