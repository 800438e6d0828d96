/** The videos and tracking data that the game keeps of the player's swings. */
import { readdir, readFile, stat } from 'node:fs/promises'
import { isAbsolute, join, relative, sep } from 'node:path'
import type { ClipTextResult, SwingClip, SwingClipList } from '../../bridge/types/game'
import { resolveInside } from '../files/resolve-inside'
import type { GameSavedDir } from './saved-folder'

/** None while the game is not installed. */
export function swingClipsFolder(saved: GameSavedDir): string | undefined {
  return saved.ok ? join(saved.savedDir, 'SwingClips') : undefined
}

export async function listSwingClips(saved: GameSavedDir): Promise<SwingClipList> {
  if (!saved.ok) return { ok: false, clips: [], error: saved.error }
  const clipsFolder = join(saved.savedDir, 'SwingClips')
  const names = await readdir(clipsFolder).catch(() => [])
  const folders = await Promise.all(names.map(name => readClipFolder(clipsFolder, name)))
  return { ok: true, clips: folders.flat() }
}

async function readClipFolder(clipsFolder: string, name: string): Promise<SwingClip[]> {
  const folder = join(clipsFolder, name)
  const clips: SwingClip[] = []
  for (const fileName of await readdir(folder).catch(() => [])) {
    if (!/\.json$/i.test(fileName)) continue
    try {
      const description = await readFile(join(folder, fileName), 'utf8')
      clips.push(await readSwingClip(description, clipsFolder, folder, fileName))
    } catch {
      // The game may be writing it just now; the next list has it.
    }
  }
  return clips
}

async function readSwingClip(
  description: string,
  clipsFolder: string,
  folder: string,
  fileName: string,
): Promise<SwingClip> {
  const clip = JSON.parse(description)
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const number = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0)
  const path = join(folder, text(clip.clip) || fileName.replace(/\.json$/i, '.mp4'))
  return {
    path,
    url: swingClipUrl(clipsFolder, path),
    trackPath: await companionPath(folder, text(clip.track), '.track'),
    drawingPath: await companionPath(folder, text(clip.drawing), '.drawing'),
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

async function companionPath(folder: string, name: string, ending: string): Promise<string> {
  const path = name && resolveInside(folder, name)
  if (!path?.endsWith(ending)) return ''
  const found = await stat(path).catch(() => undefined)
  return found?.isFile() ? path : ''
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
