/** Draws a swing's tracking and the shapes put on it over the picture of its clip. */
import type { SwingPlane, SwingShape, SwingTrack, TrackFrame } from './swing-files'

type Point = readonly [x: number, y: number]
type Context = CanvasRenderingContext2D

export type Picture = { left: number; top: number; width: number; height: number }

/** Where the video's picture lies in its panel, between the black bars; null while unknown. */
export function pictureIn(panel: Point, frame: Point): Picture | null {
  if ([...panel, ...frame].some(side => !(side > 0))) return null
  const scale = Math.min(panel[0] / frame[0], panel[1] / frame[1])
  const width = frame[0] * scale
  const height = frame[1] * scale
  return { left: (panel[0] - width) / 2, top: (panel[1] - height) / 2, width, height }
}

const colours = {
  body: 'rgba(240, 240, 240, 0.784)',
  shaft: 'rgba(255, 210, 40, 0.902)',
  clubHead: 'rgb(255, 120, 30)',
  clubHeadPath: 'rgba(255, 120, 30, 0.588)',
  shaftPlane: 'rgba(60, 200, 255, 0.86)',
  shoulderPlane: 'rgba(255, 80, 200, 0.86)',
}

/** Pairs of keypoints: shoulders, arms, trunk and legs. */
const bones = [
  [5, 6],
  [5, 7],
  [7, 9],
  [6, 8],
  [8, 10],
  [5, 11],
  [6, 12],
  [11, 12],
  [11, 13],
  [13, 15],
  [12, 14],
  [14, 16],
] as const
const keypointNumbers = 17 * 3
const leastConfidence = 0.3

const onPicture =
  ({ left, top, width, height }: Picture, [frameWidth, frameHeight]: Point) =>
  ([x, y]: Point): Point => [left + (x * width) / frameWidth, top + (y * height) / frameHeight]

const trackLineWidth = ({ height }: Picture, [, frameHeight]: Point) =>
  Math.max(1.5, (Math.max(2, frameHeight / 300) * height) / frameHeight)

function begin(context: Context, colour: string, width: number) {
  context.strokeStyle = colour
  context.lineWidth = width
  context.lineCap = 'round'
  context.lineJoin = 'round'
  context.beginPath()
}

function addLine(context: Context, from: Point, to: Point) {
  context.moveTo(...from)
  context.lineTo(...to)
}

const isKnown = ([width, height]: Point) => width > 0 && height > 0

export function drawSwingPlanes(
  context: Context,
  { plane, frameSize }: { plane: SwingPlane | null; frameSize: Point },
  picture: Picture,
): void {
  if (!plane || !isKnown(frameSize)) return
  const place = onPicture(picture, frameSize)
  const drawThrough = (point: Point, colour: string) => {
    begin(context, colour, trackLineWidth(picture, frameSize))
    addLine(context, place(plane.ball), place(frameEdge(plane.ball, point, frameSize)))
    context.stroke()
  }
  if (plane.shoulders) drawThrough(plane.shoulders, colours.shoulderPlane)
  drawThrough(plane.hands, colours.shaftPlane)
}

const almostNothing = 1e-9

/** Where the ray from the ball through a point leaves the frame; never before that point. */
export function frameEdge(ball: Point, through: Point, frameSize: Point): Point {
  const direction = [through[0] - ball[0], through[1] - ball[1]] as const
  const reaches = ([0, 1] as const).flatMap(axis => {
    const step = direction[axis]
    if (step > almostNothing) return [(frameSize[axis] - ball[axis]) / step]
    return step < -almostNothing ? [-ball[axis] / step] : []
  })
  if (reaches.length === 0) return through
  const reach = Math.max(1, Math.min(...reaches))
  return [ball[0] + reach * direction[0], ball[1] + reach * direction[1]]
}

export function drawSwingTracking(
  context: Context,
  { frames, frameSize }: Pick<SwingTrack, 'frames' | 'frameSize'>,
  current: number,
  picture: Picture,
): void {
  const frame = frames[current]
  if (!frame || !isKnown(frameSize)) return
  const place = onPicture(picture, frameSize)
  const width = trackLineWidth(picture, frameSize)

  begin(context, colours.clubHeadPath, width)
  let last: TrackFrame['club'] = null
  for (let index = 0; index <= current; index++) {
    const { club } = frames[index]!
    if (club && last) addLine(context, place(last.head), place(club.head))
    last = club
  }
  context.stroke()

  const { body, club } = frame
  if (body.length >= keypointNumbers) {
    begin(context, colours.body, width)
    for (const bone of bones) {
      if (bone.some(point => body[3 * point + 2]! <= leastConfidence)) continue
      const [from, to] = bone.map(point => place([body[3 * point]!, body[3 * point + 1]!]))
      addLine(context, from!, to!)
    }
    context.stroke()
  }

  if (!club) return
  begin(context, colours.shaft, width)
  addLine(context, place(club.grip), place(club.head))
  context.stroke()
  context.fillStyle = colours.clubHead
  context.beginPath()
  context.arc(...place(club.head), 2 * width, 0, 2 * Math.PI)
  context.fill()
}

export function drawSwingShapes(
  context: Context,
  shapes: readonly SwingShape[],
  picture: Picture,
  frameHeight: number,
): void {
  const scale = picture.height / frameHeight
  /** The thickness of a line, in screen pixels. */
  const base = Math.max(3, frameHeight / 200) * scale
  context.save()
  context.beginPath()
  context.rect(picture.left, picture.top, picture.width, picture.height)
  context.clip()
  context.globalAlpha = 0.92
  for (const { kind, colour, points } of shapes) {
    const placed = points.map(onPicture(picture, [1, 1]))
    const [first, second] = placed as Point[] as [Point, Point]
    begin(context, colour, Math.max(1.5, base))
    if (kind === 'circle') context.arc(...first, distance(first, second), 0, 2 * Math.PI)
    else if (kind === 'box') {
      context.rect(
        Math.min(first[0], second[0]),
        Math.min(first[1], second[1]),
        Math.abs(second[0] - first[0]),
        Math.abs(second[1] - first[1]),
      )
    } else {
      context.moveTo(...first)
      for (const point of placed.slice(1)) context.lineTo(...point)
    }
    context.stroke()
    if (kind === 'angle') {
      const label = angleLabel(placed as [Point, Point, Point], 1e-6 * scale)
      if (!label) continue
      context.fillStyle = colour
      context.font = `600 ${6 * base}px sans-serif`
      context.textAlign = 'center'
      context.textBaseline = 'middle'
      const [x, y] = label.direction
      context.fillText(label.text, second[0] + 10 * base * x, second[1] + 10 * base * y)
    }
  }
  context.restore()
}

const distance = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1])

/** The angle at the middle point, and the direction from there in which it is written. */
export function angleLabel(
  [from, vertex, to]: readonly [Point, Point, Point],
  shortest: number,
): { text: string; direction: Point } | null {
  const arms = [from, to].map(end => ({
    length: distance(vertex, end),
    towards: [end[0] - vertex[0], end[1] - vertex[1]],
  }))
  if (arms.some(({ length }) => length < shortest || length === 0)) return null
  const [[ax, ay], [bx, by]] = arms.map(
    ({ length, towards }): Point => [towards[0]! / length, towards[1]! / length],
  ) as [Point, Point]
  const cosine = Math.min(1, Math.max(-1, ax * bx + ay * by))
  const text = `${Math.round((Math.acos(cosine) * 180) / Math.PI)}°`
  const between = Math.hypot(ax + bx, ay + by)
  // Opposite arms have nothing between them.
  const isStraight = between < almostNothing
  return {
    text,
    direction: isStraight ? [ay, -ax] : [(ax + bx) / between, (ay + by) / between],
  }
}
