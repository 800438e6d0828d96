/** Swing clips, the game's own on this machine and the server's, and the shots they show. */
import { fetchableAddress } from '../../../bridge/own-schemes'
import type { ClipTextResult, SwingClip } from '../../../bridge/types/game'
import type { RoundShot, ServerClip } from '../../../server/types/rounds'
import { roundsApi } from '../../frame/api/server'
import { getBridge } from '../../frame/bridge'

export type ClipBall = { speed: number; vla: number; hla: number; totalSpin: number }

export type ShotClip = {
  id: string
  /** Which camera. */
  view: string
  label: string
  shotId?: string
  url?: string
  /** Measured by the launch monitor; only local clips have it. */
  ball?: ClipBall
  localPath?: string
  trackPath?: string
  drawingPath?: string
  trackUrl?: string
  drawingUrl?: string
}

export type ClipMedia = {
  videoUrl: string
  loadTrack?: () => Promise<string>
  loadDrawing?: () => Promise<string>
}

export type ClipProvider = (roundId: string) => Promise<ShotClip[]>
export type ClipFileReader = (path: string) => Promise<string>

const viewLabels = new Map([
  ['Down the Line', 'DTL'],
  ['Side View', 'Side'],
  ['', 'Clip'],
])

export const clipViewLabel = (view: string): string => viewLabels.get(view) ?? view

function localClip(clip: SwingClip): ShotClip {
  const view = clip.view || clip.camera
  const { speed, vla, hla, totalSpin } = clip.ball
  return {
    id: clip.path,
    view,
    label: clipViewLabel(view),
    shotId: clip.shotId || undefined,
    url: clip.url || undefined,
    ball: { speed, vla, hla, totalSpin },
    localPath: clip.path,
    trackPath: clip.trackPath || undefined,
    drawingPath: clip.drawingPath || undefined,
  }
}

const serverClip = ({ id, shotId, view, url, trackUrl, drawingUrl }: ServerClip): ShotClip => ({
  id,
  view,
  label: clipViewLabel(view),
  shotId: shotId || undefined,
  url: url || undefined,
  trackUrl: trackUrl || undefined,
  drawingUrl: drawingUrl || undefined,
})

export const roundClipProvider: ClipProvider = async roundId => {
  const [local, remote] = await Promise.all([
    getBridge()?.swingClipsList(),
    // The clips on this machine are worth showing without the server's.
    roundsApi.getClips(roundId).catch(() => ({ clips: [] })),
  ])
  return [
    ...(local?.ok ? local.clips.map(localClip) : []),
    ...(remote?.clips ?? []).map(serverClip),
  ]
}

const clipText = (reply: ClipTextResult) => {
  if (!reply.ok) throw new Error(reply.error)
  return reply.json
}

export const readLocalClipTrack: ClipFileReader = async path => {
  const bridge = getBridge()
  if (!bridge) throw new Error("A local clip's track needs the launcher")
  return clipText(await bridge.swingClipTrack(path))
}

export const readLocalClipDrawing: ClipFileReader = async path => {
  const bridge = getBridge()
  if (!bridge) throw new Error("A local clip's drawing needs the launcher")
  return clipText(await bridge.swingClipDrawing(path))
}

const fetchClipFile = (what: string) => async (url: string) => {
  const reply = await fetch(url)
  if (!reply.ok) throw new Error(`The clip's ${what} could not be fetched (${reply.status})`)
  return reply.text()
}

export const fetchClipTrack = fetchClipFile('tracking')
export const fetchClipDrawing = fetchClipFile('drawing')

/** What the player needs for a clip; nothing for one without a video. */
export function resolveClipMedia(
  clip: ShotClip,
  readTrack?: ClipFileReader,
  readDrawing?: ClipFileReader,
): ClipMedia | undefined {
  const { url, trackPath, trackUrl, drawingPath, drawingUrl } = clip
  if (!url) return
  return {
    videoUrl: fetchableAddress(url),
    loadTrack: fileLoader(trackPath, readTrack, trackUrl, fetchClipTrack),
    loadDrawing: fileLoader(drawingPath, readDrawing, drawingUrl, fetchClipDrawing),
  }
}

function fileLoader(
  path: string | undefined,
  read: ClipFileReader | undefined,
  url: string | undefined,
  fetchFile: ClipFileReader,
) {
  if (path && read) return () => read(path)
  return url ? () => fetchFile(url) : undefined
}

type MatchedShot = Pick<RoundShot, 'id' | 'ballSpeed' | 'vla' | 'hla' | 'totalSpin'>

export type ClipsByShot = ReadonlyMap<string, ShotClip[]>

/** Each shot's clips, one a view. */
export function groupClipsByShot(
  shots: readonly MatchedShot[],
  clips: readonly ShotClip[],
): ClipsByShot {
  const found = new Map<string, Map<string, ShotClip>>()
  for (const clip of clips) {
    const shotId = clip.shotId ?? (clip.ball && resemblingShot(shots, clip.ball))
    if (!shotId) continue
    const views = found.get(shotId) ?? new Map<string, ShotClip>()
    found.set(shotId, views)
    const kept = views.get(clip.view)
    if (!kept || isBetter(clip, kept)) views.set(clip.view, clip)
  }
  return new Map(
    [...found].map(([shotId, views]) => [
      shotId,
      [...views.values()].sort((a, b) => a.view.localeCompare(b.view)),
    ]),
  )
}

/** A clip that names the shot is surely of it; of two, the copy on this machine plays at once. */
function isBetter(clip: ShotClip, kept: ShotClip): boolean {
  if (!clip.shotId !== !kept.shotId) return !!clip.shotId
  return !!clip.localPath && !kept.localPath
}

/** In mph. */
const farthestSpeed = 1.5

function resemblingShot(shots: readonly MatchedShot[], ball: ClipBall): string | undefined {
  // The game stores 0 where it measured nothing.
  if (!ball.speed) return
  let best: { id: string; score: number } | undefined
  for (const { id, ballSpeed, vla, hla, totalSpin } of shots) {
    if (!ballSpeed) continue
    const speedApart = Math.abs(ballSpeed - ball.speed)
    if (speedApart > farthestSpeed) continue
    const apart = (a: number | null, b: number) => (typeof a === 'number' ? Math.abs(a - b) : 0)
    const spinApart = totalSpin && ball.totalSpin ? Math.abs(totalSpin - ball.totalSpin) / 300 : 0
    const score = 2 * speedApart + apart(vla, ball.vla) + apart(hla, ball.hla) + spinApart
    if (!best || score < best.score) best = { id, score }
  }
  return best?.id
}
