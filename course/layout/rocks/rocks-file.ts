import { roundMetres } from '../../geometry/round-metres'
import type { CanvasRock } from '../../sources/trace/canvas-rock'

type RockEntry = [
  x: number,
  y: number,
  diameterM: number,
  heightM: number,
  yawDeg: number,
  source: string,
  kind: string,
  lengthM: number,
  id?: string,
]

export interface RocksFile {
  version: 2
  canvasSize: number
  rocks: RockEntry[]
}

/** The text that the game reads its rocks from. */
export function writeRocksFile(rocks: readonly CanvasRock[], canvasSize: number): string {
  const file: RocksFile = { version: 2, canvasSize, rocks: rocks.map(rockEntry) }
  return JSON.stringify(file)
}

function rockEntry(rock: CanvasRock): RockEntry {
  const entry: RockEntry = [
    roundMetres(rock.x),
    roundMetres(rock.y),
    roundMetres(rock.diameterM),
    roundMetres(rock.heightM),
    Math.round(rock.yawDeg * 10) / 10,
    rock.source,
    rock.kind ?? 'boulder',
    roundMetres(rock.lengthM ?? 0),
  ]
  if (rock.id) entry.push(rock.id)
  return entry
}
