/** For tests: a host in memory whose game is the stand-in game. */
import { zipSync } from 'fflate'
import { createFakeBridge } from '../../../bridge/fake-bridge'
import type { GameEditSession, LivePayload } from '../../../bridge/types/game'
import type { PackageFacts } from '../../../course/live/live-payload'
import { createGame, type StandInGame } from '../../../dev/stand-in-game/game'

const encode = (text: string) => new TextEncoder().encode(text)
const studioEndings = {
  ground: '.studio_ground.json',
  shapes: '.studio_shapes.json',
  trees: '.studio_trees.dat',
  scenery: '.studio_scenery.dat',
  rocks: '.studio_rocks.json',
  imagery: '.studio_imagery.json',
  waterEdges: '.studio_water_edges.dat',
  shapeNames: '.shape_names.json',
} as const

export function gameHost(facts: PackageFacts) {
  const files = new Map<string, { stampMs: number; bytes: Uint8Array }>()
  const written: string[] = []
  let running: { game: StandInGame; rounds: ReturnType<typeof setInterval> } | null = null
  let ended: { code: number; atMs: number } | null = null

  const write = (ending: string, content: string | Uint8Array) => {
    const bytes = typeof content === 'string' ? encode(content) : content
    const stampMs = Math.max(Date.now(), (files.get(ending)?.stampMs ?? 0) + 1)
    files.set(ending, { stampMs, bytes })
    return { ok: true as const, livePath: ending, stampMs }
  }
  const writeByStudio = (ending: string, content: string | Uint8Array) => {
    written.push(ending)
    return write(ending, content)
  }
  const read = (ending: string) => {
    const file = files.get(ending)
    return file ? JSON.parse(new TextDecoder().decode(file.bytes)) : null
  }
  const writeStudio = (studio: LivePayload['studio'] = {}) => {
    for (const [part, ending] of Object.entries(studioEndings)) {
      const content = studio[part as keyof typeof studioEndings]
      if (content?.length) writeByStudio(ending, content)
      else files.delete(ending)
    }
    return { ok: true as const }
  }
  const writeSurfaces = (shapes: Uint8Array, svg: string | Uint8Array) => {
    const answer = writeByStudio('.dat', shapes)
    writeByStudio('.svg', svg)
    return answer
  }

  function session(): GameEditSession {
    const file = files.get('.session')
    if (ended && (file?.stampMs ?? 0) <= ended.atMs) {
      return { state: null, process: { running: false, exitCode: ended.code } }
    }
    const process = running ? { process: { running: true as const } } : {}
    if (!file || Date.now() - file.stampMs > 15_000) return { state: null, ...process }
    const [state, second, phase] = new TextDecoder().decode(file.bytes).split('\n')
    const said: GameEditSession =
      state === 'ready'
        ? { state }
        : state === 'failed'
          ? { state, reason: second }
          : { state: 'loading', percent: Number(second), phase }
    return { ...said, writtenAtMs: file.stampMs, ...process }
  }

  const fake = createFakeBridge({
    fetchBytes: () => zipSync({ 'metadata.json': encode(JSON.stringify({ course: facts })) }),
    launchGame({ live } = {}) {
      files.clear()
      if (live) {
        writeByStudio('.json', live.layoutJson)
        writeSurfaces(live.layoutShapes, live.layoutSvg)
        if (live.lookJson) writeByStudio('.look.json', live.lookJson)
        writeStudio(live.studio)
      }
      ended = null
      const game = createGame({
        read: ending => files.get(ending) ?? null,
        write: (ending, text) => void write(ending, text),
      })
      running = { game, rounds: setInterval(game.tick, 200) }
      return { launched: true }
    },
    getGameEditSession: session,
    getGameApplied: () => read('.applied.json'),
    getGameEdits() {
      const edits = read('.edits.json')?.edits as { seq: number; kind: string }[] | undefined
      const taken = read('.edits.taken.json')?.seq ?? 0
      return edits ? { edits: edits.filter(({ seq }) => seq > taken) } : null
    },
    takeGameEdits(_courseId, seq, dropped) {
      write('.edits.taken.json', JSON.stringify({ seq, dropped }))
      return { ok: true }
    },
    writeRuntimeLiveLayout: (_courseId, text) => writeByStudio('.json', text),
    writeRuntimeLiveSurfaces: (_courseId, shapes, svg) => writeSurfaces(shapes, svg),
    writeRuntimeLiveLook: (_courseId, text) => writeByStudio('.look.json', text),
    writeRuntimeLiveStudio: (_courseId, studio) => writeStudio(studio),
    requestRuntimeReload: () => writeByStudio('.reload.json', '{}'),
  })

  return {
    ...fake,
    /** Endings of the files that the studio wrote, in order. */
    written,
    game: () => running!.game,
    isRunning: () => running !== null,
    endGame(code = 0) {
      if (running) clearInterval(running.rounds)
      running = null
      ended = { code, atMs: Date.now() }
    },
  }
}
