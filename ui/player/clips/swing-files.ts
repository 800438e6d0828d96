/** The two files that the game saves beside a swing clip. What is damaged in them is left out. */

type Point = [x: number, y: number]

export type TrackFrame = {
  i: number
  /** x, y and confidence of each keypoint. */
  body: number[]
  club: { grip: Point; head: Point } | null
}

export type SwingPlane = { ball: Point; hands: Point; shoulders: Point | null }

/** Positions are pixels of the camera's frame. */
export type SwingTrack = {
  view: string
  fps: number
  frameSize: Point
  shotFrame: number
  frames: TrackFrame[]
  plane: SwingPlane | null
}

type Fields = Record<string, unknown>

/** The loader may have parsed the file already. */
function parseFile(file: unknown): Fields | null {
  if (typeof file !== 'string') return fieldsOf(file)
  try {
    return fieldsOf(JSON.parse(file))
  } catch {
    return null
  }
}

const fieldsOf = (value: unknown): Fields | null =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : null

const isFigure = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)
const figures = (value: unknown): number[] | null =>
  Array.isArray(value) && value.every(isFigure) ? value : null

function pointOf(value: unknown): Point | null {
  const found = figures(value)
  return found?.length === 2 ? [found[0]!, found[1]!] : null
}

export function parseSwingTrack(file: unknown): SwingTrack | null {
  const track = parseFile(file)
  if (!track || !isFigure(track.fps) || track.fps <= 0 || !Array.isArray(track.frames)) return null
  const size = pointOf(track.frameSize)
  const frames = new Map<number, TrackFrame>()
  for (const entry of track.frames) {
    const frame = trackFrame(entry)
    if (frame) frames.set(frame.i, frame)
  }
  return {
    view: typeof track.view === 'string' ? track.view : '',
    fps: track.fps,
    frameSize: size && size[0] > 0 && size[1] > 0 ? size : [0, 0],
    shotFrame: isFigure(track.shotFrame) ? Math.round(track.shotFrame) : 0,
    frames: [...frames.values()].sort((a, b) => a.i - b.i),
    plane: swingPlane(track.plane),
  }
}

function trackFrame(entry: unknown): TrackFrame | null {
  const frame = fieldsOf(entry)
  if (!frame || !isFigure(frame.i) || frame.i < 0) return null
  const body = figures(frame.body) ?? []
  const club = figures(frame.club)
  return {
    i: Math.round(frame.i),
    body: body.slice(0, body.length - (body.length % 3)),
    club: club?.length === 9 ? { grip: [club[0]!, club[1]!], head: [club[6]!, club[7]!] } : null,
  }
}

function swingPlane(value: unknown): SwingPlane | null {
  const plane = fieldsOf(value)
  const ball = pointOf(plane?.ball)
  const hands = pointOf(plane?.hands)
  return ball && hands ? { ball, hands, shoulders: pointOf(plane?.shoulders) } : null
}

/** The tracked frame to show at a moment, or -1. A short gap keeps the last one. */
export function trackFrameAt(
  { fps, frames }: Pick<SwingTrack, 'fps' | 'frames'>,
  seconds: number,
  tolerance = 2,
): number {
  const number = Math.floor(seconds * fps + 0.001)
  let low = 0
  let high = frames.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (frames[middle]!.i <= number) low = middle + 1
    else high = middle
  }
  const found = low - 1
  return found >= 0 && number - frames[found]!.i <= tolerance ? found : -1
}

const pointCounts = {
  line: [2, 2],
  circle: [2, 2],
  box: [2, 2],
  curve: [2, Number.POSITIVE_INFINITY],
  angle: [3, 3],
} as const

/** Points are shares of the frame's width and height. */
export type SwingShape = { kind: keyof typeof pointCounts; colour: string; points: Point[] }

export type SwingDrawing = { shapesShown: boolean; planeShown: boolean; shapes: SwingShape[] }

const mostShapes = 50
const usualColour = '#FFD228'

export function parseSwingDrawing(file: unknown): SwingDrawing | null {
  const drawing = parseFile(file)
  if (!drawing || !Array.isArray(drawing.shapes)) return null
  const shapes: SwingShape[] = []
  for (const entry of drawing.shapes) {
    const shape = swingShape(entry)
    if (shape) shapes.push(shape)
    if (shapes.length === mostShapes) break
  }
  return {
    shapesShown: drawing.shapesShown !== false,
    planeShown: drawing.planeShown !== false,
    shapes,
  }
}

function swingShape(entry: unknown): SwingShape | null {
  const shape = fieldsOf(entry)
  const flat = figures(shape?.points)
  if (!shape || !flat || flat.length % 2) return null
  const { kind, colour } = shape
  if (typeof kind !== 'string' || !Object.hasOwn(pointCounts, kind)) return null
  const known = kind as SwingShape['kind']
  const [least, most] = pointCounts[known]
  const count = flat.length / 2
  if (count < least || count > most) return null
  const share = (value: number) => Math.min(1, Math.max(0, value))
  return {
    kind: known,
    colour:
      typeof colour === 'string' && /^#[\da-f]{6}$/i.test(colour)
        ? colour.toUpperCase()
        : usualColour,
    points: Array.from({ length: count }, (_, point) => [
      share(flat[2 * point]!),
      share(flat[2 * point + 1]!),
    ]),
  }
}
