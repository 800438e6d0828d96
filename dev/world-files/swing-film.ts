/** Films a swing from one camera, with the tracking and the drawing that belong to it. */
import { writeMp4 } from './mp4'
import {
  filmSeconds,
  framesPerSecond,
  impactSeconds,
  type Pose,
  poseAt,
  type Spot,
} from './swing-body'

export type CameraName = 'dtl' | 'side'

const [width, height] = [360, 480]
/**
 * One scale for both cameras. Rows count downwards while y counts up, so a spot 1 m above the
 * ground lies on row 430 - 190 = 240.
 */
const pixelsPerMetre = 190
const ground = 430

const cameras: Record<CameraName, { view: string; see(spot: Spot): [number, number] }> = {
  // From behind the hands towards the target, so that the ball lies on the right.
  dtl: {
    view: 'Down the Line',
    // Drops x altogether, without perspective: the resting ball at z 1.02 lands in column 324.
    see: ([, y, z]) => [130 + z * pixelsPerMetre, ground - y * pixelsPerMetre],
  },
  side: {
    view: 'Side View',
    // This camera looks along z, so depth shows only as a small shift: what is nearer to it sits
    // up to a few pixels lower, the ball about 14.
    see: ([x, y, z]) => [180 + x * pixelsPerMetre, ground - y * pixelsPerMetre + z * 14],
  },
}

const colours = {
  skin: '#d9a58a',
  shirt: '#e9eef0',
  arm: '#dfe6e9',
  trousers: '#2c3a4e',
  shoe: '#f4f4f2',
}

/** Limb by limb: which joints, how thick, in what colour. The farther side comes first. */
const limbs: [from: number, to: number, width: number, colour: string][] = [
  [12, 14, 30, colours.trousers],
  [14, 16, 23, colours.trousers],
  [6, 8, 19, colours.arm],
  [8, 9, 13, colours.skin],
  [11, 13, 31, colours.trousers],
  [13, 15, 24, colours.trousers],
]

/**
 * Each pose is worked out once and serves both the drawing and the tracking, so the tracked joints
 * stay on the painted golfer. The numbers in the track and in the shapes come from the same
 * projection.
 */
export async function filmSwing(camera: CameraName) {
  const { see, view } = cameras[camera]
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d')!
  const chunks: { bytes: Uint8Array; isKey: boolean }[] = []
  // The encoder hands this over with its output, not when it is configured. The MP4 needs it, as
  // samples in the avc format don't carry the decoder's parameter sets themselves.
  let description = new Uint8Array()
  const encoder = new VideoEncoder({
    output(chunk, metadata) {
      const bytes = new Uint8Array(chunk.byteLength)
      chunk.copyTo(bytes)
      chunks.push({ bytes, isKey: chunk.type === 'key' })
      const given = metadata?.decoderConfig?.description
      if (given) description = new Uint8Array(given as ArrayBuffer)
    },
    error(error) {
      throw error
    },
  })
  encoder.configure({
    codec: 'avc1.42E01E',
    width,
    height,
    framerate: framesPerSecond,
    bitrate: 420_000,
    avc: { format: 'avc' },
  })
  const frames: { i: number; body: number[]; club?: number[] }[] = []
  // 2.49 s at 60 frames a second is 149.4, so 149 frames.
  const count = Math.round(filmSeconds * framesPerSecond)
  for (let i = 0; i < count; i++) {
    const pose = poseAt(i / framesPerSecond)
    drawScene(context, camera)
    drawGolfer(context, pose, see)
    // VideoFrame counts in microseconds: frame 1 is at 16667.
    const timestamp = Math.round((i * 1_000_000) / framesPerSecond)
    const frame = new VideoFrame(canvas, { timestamp })
    // Frames 0, 60 and 120 can be decoded on their own, which gives a player places to seek to.
    encoder.encode(frame, { keyFrame: i % framesPerSecond === 0 })
    // Frees the picture at once; frames left to the garbage collector can use up memory or stall
    // the encoder.
    frame.close()
    frames.push(trackedFrame(i, pose, see))
  }
  // Output arrives in callbacks, so the chunks and the description are complete only after this.
  await encoder.flush()

  const start = poseAt(0)
  const rounded = (spot: Spot) => see(spot).map(Math.round)
  // The shot frame is 1.44 × 60 = 86.4, rounded to 86. The plane is taken from the pose at
  // address, when the ball is still there; joint 5 is the lead shoulder.
  const track = {
    fps: framesPerSecond,
    frameSize: [width, height],
    shotFrame: Math.round(impactSeconds * framesPerSecond),
    view,
    plane: {
      ball: rounded(start.ball!),
      hands: rounded(start.grip),
      shoulders: rounded(start.joints[5]!),
    },
    frames,
  }
  // Shapes are kept as shares of the frame with three decimals, unlike the track, which is in
  // pixels: column 324 of 360 becomes 0.9.
  const share = (spot: Spot) => {
    const [x, y] = see(spot)
    return [x / width, y / height].map(value => Math.round(value * 1000) / 1000)
  }
  // The nose and the trail hip, by their places in the pose's list. Reordering that list would
  // move these shapes, the limbs and the golfer's drawing.
  const [head, hip] = [start.joints[0]!, start.joints[12]!]
  const drawing = {
    shapesShown: true,
    planeShown: true,
    shapes: [
      {
        kind: 'circle',
        points: [...share(head), ...share([head[0], head[1] + 0.17, head[2]])],
        colour: '#FFD228',
      },
      {
        kind: 'line',
        points: [...share([hip[0], 0.1, -0.2]), ...share([hip[0], 1.5, -0.2])],
        colour: '#FF5E3A',
      },
      {
        kind: 'angle',
        points: [...share(start.joints[15]!), ...share(hip), ...share(start.joints[5]!)],
        colour: '#3CC8FF',
      },
    ],
  }
  const film = writeMp4({ width, height, framesPerSecond, description, chunks })
  return { film, track: JSON.stringify(track), drawing: JSON.stringify(drawing) }
}

/** Cameras miss the club while it is a blur. */
function trackedFrame(
  i: number,
  { joints, grip, clubHead }: Pose,
  see: (spot: Spot) => [number, number],
) {
  const tenth = (value: number) => Math.round(value * 10) / 10
  // Three numbers for each of the 17 joints, 51 in a row: x, y and a third value that is lower for
  // the five joints of the head.
  const body = joints.flatMap((joint, index) => {
    // Shifts a joint by up to 0.8 pixels, differently per joint and frame. It is a sine and not a
    // random number, so the same film gives the same track.
    const wobble = Math.sin(i * 1.7 + index * 2.3) * 0.8
    const [x, y] = see(joint)
    return [tenth(x + wobble), tenth(y - wobble), index < 5 ? 0.82 : 0.93]
  })
  const fromImpact = Math.abs(i / framesPerSecond - impactSeconds)
  // With impact at 1.44 s this leaves the club out of frames 84, 85, 88 and 89. Frames 86 and 87,
  // right at the ball, keep it.
  if (fromImpact > 0.02 && fromImpact < 0.045) return { i, body }
  // Grip, middle of the shaft and club head, in that order.
  const club = [grip, grip.map((value, axis) => (value + clubHead[axis]!) / 2) as Spot, clubHead]
  return { i, body, club: club.flatMap(spot => [...see(spot).map(tenth), 0.9]) }
}

/**
 * Sky and grass together cover the whole canvas, which wipes out the golfer of the frame before.
 * The grass starts at row 240 and so hides the feet of the bushes.
 */
function drawScene(context: CanvasRenderingContext2D, camera: CameraName) {
  const sky = context.createLinearGradient(0, 0, 0, 250)
  sky.addColorStop(0, '#8fb6d6')
  sky.addColorStop(1, '#e3e6d2')
  context.fillStyle = sky
  context.fillRect(0, 0, width, 250)
  context.fillStyle = '#51714a'
  for (let x = -20; x < width + 40; x += 26) {
    context.beginPath()
    // The remainder varies the height in a fixed pattern, so the bushes don't flicker from frame
    // to frame: 12 at x = -20, 29 at x = 6.
    context.ellipse(x, 236, 24, 20 + ((x * 7) % 11), 0, 0, 2 * Math.PI)
    context.fill()
  }
  const grass = context.createLinearGradient(0, 236, 0, height)
  grass.addColorStop(0, '#86a860')
  grass.addColorStop(1, '#55803f')
  context.fillStyle = grass
  context.fillRect(0, 240, width, height - 240)
  context.fillStyle = 'rgba(255, 255, 255, 0.75)'
  if (camera === 'dtl') for (const x of [255, 300, 232]) context.fillRect(x, 244, 2, 9)
  context.fillStyle = '#3f6b46'
  context.beginPath()
  context.ellipse(camera === 'dtl' ? 225 : 185, 438, 165, 32, 0, 0, 2 * Math.PI)
  context.fill()
}

/**
 * Paints from back to front: shadow, legs and trail arm, shoes, torso, head, club, lead arm, ball.
 * Later strokes cover earlier ones, so the order decides what seems nearer.
 */
function drawGolfer(
  context: CanvasRenderingContext2D,
  pose: Pose,
  see: (spot: Spot) => [number, number],
) {
  const { joints, grip, clubHead, ball } = pose
  const at = (index: number) => see(joints[index]!)
  context.lineCap = context.lineJoin = 'round'
  const stroke = (from: [number, number], to: [number, number], thick: number, colour: string) => {
    context.strokeStyle = colour
    context.lineWidth = thick
    context.beginPath()
    context.moveTo(...from)
    context.lineTo(...to)
    context.stroke()
  }
  context.fillStyle = 'rgba(20, 40, 20, 0.35)'
  context.beginPath()
  context.ellipse((at(15)[0] + at(16)[0]) / 2, ground + 4, 62, 9, 0, 0, 2 * Math.PI)
  context.fill()
  for (const [from, to, thick, colour] of limbs) stroke(at(from), at(to), thick, colour)
  for (const ankle of [16, 15]) {
    const [x, y] = at(ankle)
    stroke([x - 4, y + 10], [x + 14, y + 11], 13, colours.shoe)
  }
  context.fillStyle = context.strokeStyle = colours.shirt
  context.lineWidth = 30
  context.beginPath()
  // Goes round the torso, shoulder to shoulder and then hip to hip; swapping the hips would cross
  // the outline. On an empty path the first lineTo only sets the starting point.
  for (const joint of [5, 6, 12, 11]) context.lineTo(...at(joint))
  context.closePath()
  context.fill()
  context.stroke()
  stroke(at(12), at(11), 27, colours.trousers)
  const neck = [(at(5)[0] + at(6)[0]) / 2, (at(5)[1] + at(6)[1]) / 2] as [number, number]
  const [headX, headY] = [(at(3)[0] + at(4)[0]) / 2, (at(3)[1] + at(4)[1]) / 2]
  stroke(neck, [headX, headY], 17, colours.skin)
  context.fillStyle = colours.skin
  context.beginPath()
  context.arc(headX, headY, 20, 0, 2 * Math.PI)
  context.fill()
  const [noseX, noseY] = at(0)
  context.fillStyle = '#b5402f'
  context.beginPath()
  // Angles run clockwise on a canvas, so this is the upper half of the circle: the cap.
  context.arc(headX, headY - 3, 21, Math.PI * 0.98, Math.PI * 2.02)
  context.fill()
  // The peak reaches past the nose by a third or so of its distance from the head's middle, and so
  // points where the golfer looks.
  stroke([headX, headY - 5], [noseX + (noseX - headX) * 0.35, noseY - 8], 7, '#b5402f')
  stroke(see(grip), see(clubHead), 3, '#c9ced2')
  const [clubX, clubY] = see(clubHead)
  context.fillStyle = '#1d2226'
  context.beginPath()
  context.ellipse(clubX, clubY, 9, 6, 0.4, 0, 2 * Math.PI)
  context.fill()
  stroke(at(5), at(7), 20, colours.arm)
  stroke(at(7), at(9), 13, colours.skin)
  stroke(at(9), at(10), 14, '#f7f7f5')
  // Nothing but the ball may be drawn after this, since it would be missing once the ball has
  // gone.
  if (!ball) return
  const [ballX, ballY] = see(ball)
  context.fillStyle = '#ffffff'
  context.beginPath()
  context.arc(ballX, ballY, 4, 0, 2 * Math.PI)
  context.fill()
}
