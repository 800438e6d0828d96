/**
 * The files by which a course open in the studio reaches the running game. The game polls
 * them, so each is replaced whole, and its modification time is its version.
 */
import { readdir, rm, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import type {
  LiveStudioPayload,
  LiveWriteResult,
  StageRuntimeCourseResult,
} from '../../bridge/types/game'
import { writeFileAtomically } from '../files/atomic-write'
import { isFileNameComponent } from '../files/file-name-component'
import { subfoldersOf } from '../files/subfolders'
import { sweepUnfinishedWrites } from '../files/sweep-unfinished-writes'
import type { GameSavedDir } from './saved-folder'

export const liveFileEndings = {
  layout: '.json',
  shapes: '.dat',
  svg: '.svg',
  look: '.look.json',
  reload: '.reload.json',
  session: '.session',
  applied: '.applied.json',
  edits: '.edits.json',
  editsTaken: '.edits.taken.json',
  /** These two are the launcher's own notes: the game reads no such files. */
  player: '.player.json',
  shapeNames: '.shape_names.json',
  command: '.command.json',
  studioSculpt: '.studio_sculpt.json',
} as const

/** In the order they are written. */
const studioFiles = [
  { part: 'ground', ending: '.studio_ground.json', holds: 'text' },
  { part: 'shapes', ending: '.studio_shapes.json', holds: 'text' },
  { part: 'trees', ending: '.studio_trees.dat', holds: 'bytes' },
  { part: 'scenery', ending: '.studio_scenery.dat', holds: 'bytes' },
  { part: 'rocks', ending: '.studio_rocks.json', holds: 'text' },
  { part: 'imagery', ending: '.studio_imagery.json', holds: 'text' },
  { part: 'waterEdges', ending: '.studio_water_edges.dat', holds: 'text' },
  { part: 'shapeNames', ending: liveFileEndings.shapeNames, holds: 'text' },
] as const satisfies { part: keyof LiveStudioPayload; ending: string; holds: 'text' | 'bytes' }[]

export type LiveFile = keyof typeof liveFileEndings

const runtimeFolder = (savedDir: string) => join(savedDir, 'CourseRuntime')
const liveFolder = (savedDir: string) => join(runtimeFolder(savedDir), 'Live')
/** Outside the live folder, which each start to play empties. */
export const editsAsideFolder = (savedDir: string) => join(runtimeFolder(savedDir), 'LeftEdits')
const importsFolder = (savedDir: string) => join(runtimeFolder(savedDir), 'Imports')

type Located = { ok: true; path: string } | { ok: false; error: string }

function locate(saved: GameSavedDir, courseId: string, ending: string): Located {
  if (!saved.ok) return saved
  if (typeof courseId !== 'string' || !isFileNameComponent(courseId)) return notACourse(courseId)
  return { ok: true, path: join(liveFolder(saved.savedDir), courseId.toLowerCase() + ending) }
}

const notACourse = (courseId: string) => ({
  ok: false as const,
  error: `"${courseId}" is not a course id`,
})

/** None while the game is not installed, and for an id that names no file. */
export function liveFilePath(
  saved: GameSavedDir,
  courseId: string,
  file: LiveFile,
): string | undefined {
  const located = locate(saved, courseId, liveFileEndings[file])
  return located.ok ? located.path : undefined
}

let writes = 0

/** Of two writes of a file, the page may begin one before the other ends. */
const replaceFile = (path: string, content: string | Uint8Array) =>
  writeFileAtomically(path, content, `${path}.${process.pid}.${++writes}.tmp`)

/** Windows removes no file that the game is reading. */
const removeFile = (path: string) => rm(path, { force: true, maxRetries: 5, retryDelay: 50 })

const readStamp = (path: string) =>
  stat(path).then(
    ({ mtimeMs }) => Math.floor(mtimeMs),
    () => 0,
  )

async function writeLocated(
  located: Located,
  content: string | Uint8Array,
): Promise<LiveWriteResult> {
  if (!located.ok) return located
  const { path: livePath } = located
  const before = await readStamp(livePath)
  await replaceFile(livePath, content)
  let stampMs = await readStamp(livePath)
  if (stampMs <= before) {
    // The clock was set back, and what the game reports of the old version would pass for this one.
    stampMs = before + 1
    const seconds = (stampMs + 0.5) / 1000
    await utimes(livePath, seconds, seconds)
  }
  return { ok: true, livePath, stampMs }
}

export function writeLiveFile(
  saved: GameSavedDir,
  courseId: string,
  file: LiveFile,
  content: string | Uint8Array,
): Promise<LiveWriteResult> {
  return writeLocated(locate(saved, courseId, liveFileEndings[file]), content)
}

export function writeLiveLayout(saved: GameSavedDir, courseId: string, layoutJson: string) {
  return writeLiveFile(saved, courseId, 'layout', layoutJson)
}

export async function writeLiveSurfaces(
  saved: GameSavedDir,
  courseId: string,
  shapes: Uint8Array,
  layoutSvg: string | Uint8Array,
): Promise<LiveWriteResult> {
  const written = await writeLiveFile(saved, courseId, 'shapes', shapes)
  if (!written.ok) return written
  const drawing = await writeLiveFile(saved, courseId, 'svg', layoutSvg)
  return drawing.ok ? written : drawing
}

export function writeLiveLook(saved: GameSavedDir, courseId: string, lookJson: string) {
  return writeLiveFile(saved, courseId, 'look', lookJson)
}

export function requestRuntimeReload(saved: GameSavedDir, courseId: string) {
  return writeLiveFile(saved, courseId, 'reload', JSON.stringify({ atMs: Date.now() }))
}

/** A part that is empty, missing or of another type removes its file. */
export async function writeLiveStudio(
  saved: GameSavedDir,
  courseId: string,
  payload: LiveStudioPayload,
): Promise<{ ok: true } | { ok: false; error: string }> {
  for (const { part, ending, holds } of studioFiles) {
    const located = locate(saved, courseId, ending)
    if (!located.ok) return located
    const content = payload?.[part]
    const fits = holds === 'text' ? typeof content === 'string' : content instanceof Uint8Array
    if (fits && content && content.length > 0) await replaceFile(located.path, content)
    else await removeFile(located.path)
  }
  return { ok: true }
}

export async function stageRuntimeCourse(
  saved: GameSavedDir,
  courseId: string,
  zipBytes: Uint8Array,
): Promise<StageRuntimeCourseResult> {
  if (!saved.ok) return saved
  if (typeof courseId !== 'string' || !isFileNameComponent(courseId)) return notACourse(courseId)
  const zipPath = join(importsFolder(saved.savedDir), `${courseId.toLowerCase()}.zip`)
  await replaceFile(zipPath, zipBytes)
  return { ok: true, zipPath, target: saved.target }
}

/** Waits for every removal, so that none can hit a file written afterwards. */
export async function clearLiveFiles(saved: GameSavedDir, courseId: string) {
  const endings = [...Object.values(liveFileEndings), ...studioFiles.map(file => file.ending)]
  await Promise.allSettled(
    endings.map(async ending => {
      const located = locate(saved, courseId, ending)
      if (located.ok) await removeFile(located.path)
    }),
  )
}

/** Removes what writes of an ended launcher have left; a course file may be large. */
export async function sweepRuntimeFolders(saved: GameSavedDir) {
  if (!saved.ok) return
  await sweepUnfinishedWrites(importsFolder(saved.savedDir))
  await sweepUnfinishedWrites(liveFolder(saved.savedDir))
  const aside = editsAsideFolder(saved.savedDir)
  for (const player of await subfoldersOf(aside)) {
    await sweepUnfinishedWrites(join(aside, player))
  }
}

/** Of every course; `keeperOf` is asked about each before any file is gone, and says which endings stay. */
export async function clearLiveFolder(
  saved: GameSavedDir,
  keeperOf: (courseId: string) => Promise<(ending: string) => boolean>,
) {
  if (!saved.ok) return
  const folder = liveFolder(saved.savedDir)
  const names = await readdir(folder)
  const courseOf = (name: string) => name.split('.', 1)[0]!
  const keepers = new Map(
    await Promise.all(
      [...new Set(names.map(courseOf))].map(async id => [id, await keeperOf(id)] as const),
    ),
  )
  const gone = names.filter(name => {
    const courseId = courseOf(name)
    return !keepers.get(courseId)!(name.slice(courseId.length))
  })
  const remove = (path: string) => rm(path, { recursive: true, force: true })
  if (gone.length === names.length) return remove(folder)
  await Promise.allSettled(gone.map(name => remove(join(folder, name))))
}
