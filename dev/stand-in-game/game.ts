/**
 * A game without a picture: it opens a course for editing as the real one does, takes every file
 * that the launcher writes for it, and makes the edits that it is told to.
 */
import {
  type GameHole,
  type GameScenery,
  type GameShapes,
  readGroundFile,
  readLayoutFile,
  readLookFile,
  readSceneryFile,
  readSettingsFile,
  readShapesFile,
  readTreesFile,
  readVersionedFile,
} from './live-file-readers'

/** The launcher's live folder, by what follows the course's id in a file's name. */
export type LiveFolder = {
  /** Null for a file that is not there. The stamp is the time of its last change. */
  read(ending: string): { stampMs: number; bytes: Uint8Array } | null
  write(ending: string, text: string): void
}

export type HeldCourse = {
  id: string
  holes: GameHole[]
  shapes: GameShapes
  svg: string
  look: Record<string, string>
  ground: Map<string, number[]>
  settings: Record<string, Record<string, string>>
  scenery: GameScenery | null
  trees: ReturnType<typeof readTreesFile> | null
  rocks: unknown[]
  imagery: Record<string, unknown> | null
  waterEdges: Record<string, unknown> | null
}

const emptyCourse: HeldCourse = {
  id: '',
  holes: [],
  shapes: { canvasSize: 0, layers: [] },
  svg: '',
  look: {},
  ground: new Map(),
  settings: {},
  scenery: null,
  trees: null,
  rocks: [],
  imagery: null,
  waterEdges: null,
}

const text = (bytes: Uint8Array) => new TextDecoder('utf-8', { fatal: true }).decode(bytes)

/** What each file brings to the course, and what is left without it. */
const files: Record<string, (bytes: Uint8Array) => Partial<HeldCourse>> = {
  '.json': bytes => readLayoutFile(text(bytes)),
  '.dat': bytes => ({ shapes: readShapesFile(bytes) }),
  '.svg': bytes => ({ svg: text(bytes) }),
  '.look.json': bytes => ({ look: readLookFile(text(bytes)) }),
  '.studio_ground.json': bytes => ({ ground: readGroundFile(text(bytes)) }),
  '.studio_shapes.json': bytes => ({ settings: readSettingsFile(text(bytes)) }),
  '.studio_trees.dat': bytes => ({ trees: readTreesFile(bytes) }),
  '.studio_scenery.dat': bytes => ({ scenery: readSceneryFile(bytes) }),
  '.studio_rocks.json': bytes => ({
    rocks: readVersionedFile('rocks', 2, text(bytes)).rocks as unknown[],
  }),
  '.studio_imagery.json': bytes => ({ imagery: readVersionedFile('imagery', 1, text(bytes)) }),
  '.studio_water_edges.dat': bytes => ({
    waterEdges: readVersionedFile('water edges', 2, text(bytes)),
  }),
}

const left: Record<string, Partial<HeldCourse>> = {
  '.look.json': { look: {} },
  '.studio_ground.json': { ground: new Map() },
  '.studio_shapes.json': { settings: {} },
  '.studio_trees.dat': { trees: null },
  '.studio_scenery.dat': { scenery: null },
  '.studio_rocks.json': { rocks: [] },
  '.studio_imagery.json': { imagery: null },
  '.studio_water_edges.dat': { waterEdges: null },
}

export type GameEditFields = { kind: string; [field: string]: unknown }
export type Answer = { seq: number; taken: boolean; reason?: string }

const loadingPhases = ['Reading the course', 'Laying the ground', 'Planting trees…']

export function createGame(folder: LiveFolder, now: () => number = Date.now) {
  let course = emptyCourse
  const stamps = new Map<string, number>()
  const faults: string[] = []
  const edits: ({ seq: number } & GameEditFields)[] = []
  const reasons = new Map<number, string>()
  let takenSeq = 0
  let loading = 0
  let loads = 1
  const applied: Record<string, object> = {}

  const writeSession = () => {
    const phase = loadingPhases[loading]
    const percent = Math.round((100 * loading) / loadingPhases.length)
    folder.write('.session', phase ? `loading\n${percent}\n${phase}\n` : 'ready\n')
  }

  function readFiles() {
    const changed: string[] = []
    for (const [ending, read] of Object.entries(files)) {
      const file = folder.read(ending)
      if (file?.stampMs === stamps.get(ending)) continue
      if (file) stamps.set(ending, file.stampMs)
      else stamps.delete(ending)
      changed.push(ending)
      let error: string | undefined
      try {
        course = { ...course, ...(file ? read(file.bytes) : left[ending]) }
      } catch (fault) {
        error = (fault as Error).message
        faults.push(error)
      }
      const part = { '.dat': 'surfaces', '.json': 'layout' }[ending]
      if (part && file) {
        const tiles = part === 'surfaces' && { tiles: 1 }
        applied[part] = { stampMs: file.stampMs, doneMs: now(), ...tiles, ...(error && { error }) }
      }
    }
    if (changed.some(ending => ending === '.dat' || ending === '.json')) {
      folder.write('.applied.json', JSON.stringify(applied))
    }
  }

  function readAnswers() {
    const file = folder.read('.edits.taken.json')
    if (!file) return
    const { seq, dropped = [] } = JSON.parse(text(file.bytes)) as {
      seq: number
      dropped?: { seq: number; reason: string }[]
    }
    takenSeq = seq
    for (const edit of dropped) reasons.set(edit.seq, edit.reason)
  }

  return {
    /** One round of the game's loop. */
    tick() {
      const reload = folder.read('.reload.json')
      if (reload && reload.stampMs !== stamps.get('.reload.json')) {
        stamps.set('.reload.json', reload.stampMs)
        loading = 0
        loads++
      }
      writeSession()
      if (loading < loadingPhases.length) {
        loading++
        return
      }
      readFiles()
      readAnswers()
    },
    fail(reason: string) {
      folder.write('.session', `failed\n${reason}\n`)
    },
    course: () => course,
    /** What was wrong with files so far. */
    faults,
    loads: () => loads,
    /** Files a player's edit; the answer comes once the studio has taken it. */
    edit(fields: GameEditFields): number {
      const seq = edits.length + 1
      edits.push({ seq, ...fields })
      folder.write('.edits.json', JSON.stringify({ edits }))
      return seq
    },
    answers: (): Answer[] =>
      edits.map(({ seq }) => {
        const reason = reasons.get(seq)
        return { seq, taken: seq <= takenSeq, ...(reason && { reason }) }
      }),
  }
}

export type StandInGame = ReturnType<typeof createGame>
