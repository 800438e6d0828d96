/** The videos and tracking data that the game keeps of the player's swings. */
import { readFileSync, statSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { isAbsolute, join, relative, sep } from 'node:path'
import type { ClipTextResult, SwingClip, SwingClipList } from '../../bridge/types/game'
import { resolveInside } from '../files/resolve-inside'
import { shortBreak } from '../files/short-break'
import type { GameSavedDir } from './saved-folder'

/** None while the game is not installed. */
export function swingClipsFolder(saved: GameSavedDir): string | undefined {
  return saved.ok ? join(saved.savedDir, 'SwingClips') : undefined
}

export async function listSwingClips(saved: GameSavedDir): Promise<SwingClipList> {
  if (!saved.ok) return { ok: false, clips: [], error: saved.error }
  const clipsFolder = join(saved.savedDir, 'SwingClips')
  const folders: SwingClip[][] = []
  for (const name of await readdir(clipsFolder).catch(() => [])) {
    // What is no folder, or can't be read, has no clips.
    folders.push(await readClipFolder(clipsFolder, join(clipsFolder, name)).catch(() => []))
  }
  return { ok: true, clips: folders.flat() }
}

/** The clips of folders in which nothing was added or deleted for a week. */
const finished = new Map<string, { changedMs: number; clips: SwingClip[] }>()
/** Until then the game may complete a description, which doesn't change the folder's time. */
const week = 7 * 24 * 3_600_000

async function readClipFolder(clipsFolder: string, folder: string): Promise<SwingClip[]> {
  await shortBreak()
  const changedMs = statSync(folder).mtimeMs
  const known = finished.get(folder)
  if (known?.changedMs === changedMs) return known.clips
  const clips: SwingClip[] = []
  const descriptions = (await readdir(folder)).filter(name => /\.json$/i.test(name))
  for (const fileName of descriptions) {
    await shortBreak()
    try {
      const description = readFileSync(join(folder, fileName), 'utf8')
      clips.push(readSwingClip(description, clipsFolder, folder, fileName))
    } catch {
      // The game may be writing it just now; the next list has it.
    }
  }
  const isWhole = clips.length === descriptions.length
  if (isWhole && changedMs < Date.now() - week) finished.set(folder, { changedMs, clips })
  return clips
}

function readSwingClip(
  description: string,
  clipsFolder: string,
  folder: string,
  fileName: string,
): SwingClip {
  const clip = JSON.parse(description)
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const number = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0)
  const path = join(folder, text(clip.clip) || fileName.replace(/\.json$/i, '.mp4'))
  return {
    path,
    url: swingClipUrl(clipsFolder, path),
    trackPath: companionPath(folder, text(clip.track), '.track'),
    drawingPath: companionPath(folder, text(clip.drawing), '.drawing'),
    camera: text(clip.camera),
    view: text(clip.view),
    shotId: text(clip.shotId),
    ball: {
      speed: number(clip.ball?.speed),
      hla: number(clip.ball?.hla),
      vla: number(clip.ball?.vla),
      totalSpin: number(clip.ball?.totalSpin),
      spinAxis: number(clip.ball?.spinAxis),
    },
  }
}

function companionPath(folder: string, name: string, ending: string): string {
  const path = name && resolveInside(folder, name)
  if (!path?.endsWith(ending)) return ''
  return statSync(path, { throwIfNoEntry: false })?.isFile() ? path : ''
}

/** Empty for a path outside the clips folder, which is never served. */
function swingClipUrl(clipsFolder: string, path: string): string {
  const inside = resolveInside(clipsFolder, path)
  if (!inside) return ''
  const parts = relative(clipsFolder, inside).split(sep)
  return `swing-clip://clips/${parts.map(encodeURIComponent).join('/')}`
}

export async function readClipText(
  saved: GameSavedDir,
  clipPath: string,
  kind: 'track' | 'drawing',
): Promise<ClipTextResult> {
  const clipsFolder = swingClipsFolder(saved)
  if (!clipsFolder) return { ok: false, error: 'The game has no swing clips folder' }
  const path =
    typeof clipPath === 'string' && isAbsolute(clipPath)
      ? resolveInside(clipsFolder, clipPath)
      : undefined
  if (!path?.endsWith(`.${kind}`)) return { ok: false, error: `Not a swing clip's ${kind}` }
  try {
    return { ok: true, json: await readFile(path, 'utf8') }
  } catch {
    return { ok: false, error: `The clip's ${kind} could not be read` }
  }
}
