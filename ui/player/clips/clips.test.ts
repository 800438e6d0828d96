import { expect, test } from 'vitest'
import { roundShot } from '../shared/player.fixture'
import { formatClipTime } from './clip-time'
import { angleLabel, drawSwingTracking, frameEdge, pictureIn } from './draw-swing'
import { groupClipsByShot, resolveClipMedia, type ShotClip } from './shot-clips'
import { parseSwingDrawing, parseSwingTrack, trackFrameAt } from './swing-files'

const ball = (speed: number) => ({ speed, vla: 0, hla: 0, totalSpin: 0 })
const clip = (id: string, given: Partial<ShotClip> = {}): ShotClip => ({
  id,
  view: 'Side View',
  label: 'Side',
  ...given,
})

test('each shot gets its own clips, one a view', () => {
  const shots = [
    roundShot({ id: 'drive', ballSpeed: 140, vla: 12 }),
    roundShot({ id: 'second', ballSpeed: 141, vla: 30 }),
    roundShot({ id: 'chip', ballSpeed: 60 }),
    roundShot({ id: 'tap-in', ballSpeed: 1 }),
  ]
  const clips = [
    // Of a swing last week that was as fast.
    clip('resembling', { localPath: 'a', ball: { ...ball(140.4), vla: 12 } }),
    clip('own', { localPath: 'b', ball: ball(140), shotId: 'drive' }),
    clip('server', { shotId: 'drive' }),
    clip('other view', { view: 'Down the Line', shotId: 'drive' }),
    clip('server first', { shotId: 'second' }),
    clip('local copy', { shotId: 'second', localPath: 'c' }),
    clip('no ball data', { localPath: 'd', ball: ball(0) }),
    clip('too fast', { localPath: 'e', ball: ball(150) }),
    clip('nothing known'),
    clip('resembling the chip', { localPath: 'f', ball: ball(60) }),
    clip('of the chip', { shotId: 'chip' }),
  ]
  const found = [...groupClipsByShot(shots, clips)].map(([id, own]) => [id, own.map(one => one.id)])
  expect(found).toEqual([
    ['drive', ['other view', 'own']],
    ['second', ['local copy']],
    ['chip', ['of the chip']],
  ])
})

test('a local clip is played from an address that the page may fetch', async () => {
  const media = resolveClipMedia(
    clip('a', { url: 'swing-clip://a.mp4', trackPath: 'a.track', drawingPath: 'a.drawing' }),
    async path => `text of ${path}`,
  )
  expect(media?.videoUrl).toBe('https://swing-clip.localhost/a.mp4')
  expect(await media?.loadTrack?.()).toBe('text of a.track')
  expect(media?.loadDrawing).toBeUndefined()
  expect(resolveClipMedia(clip('b'))).toBeUndefined()
})

test('a short gap in the tracking shows the last pose, a longer one none', () => {
  const track = parseSwingTrack({ fps: 30, frames: [10, 1, 0, 2].map(i => ({ i })) })!
  expect([0.1, 0.2, 0.34].map(time => trackFrameAt(track, time))).toEqual([2, -1, 3])
})

test('what is damaged in the files is left out', () => {
  expect(['{', { fps: 0, frames: [] }, { fps: 30 }].map(parseSwingTrack)).toEqual([
    null,
    null,
    null,
  ])
  const track = parseSwingTrack({
    fps: 30,
    frameSize: [0, 1080],
    frames: [
      { i: 1, body: Array(52).fill(1), club: Array(8).fill(1) },
      { i: 1.2, body: [1, 'x', 1], club: [1, 2, 3, 4, 5, 6, 7, 8, 9] },
      { i: -1 },
    ],
    plane: { ball: [1, 2] },
  })
  expect(track).toMatchObject({
    frameSize: [0, 0],
    plane: null,
    frames: [{ i: 1, body: [], club: { grip: [1, 2], head: [7, 8] } }],
  })

  const line = { kind: 'line', points: [0, 0, 2, -1], colour: '#ff00aa' }
  const drawing = parseSwingDrawing({
    planeShown: false,
    shapes: [{ kind: 'angle', points: [0, 0, 1, 1] }, ...Array(60).fill(line)],
  })!
  expect(drawing).toMatchObject({ planeShown: false, shapesShown: true, shapes: { length: 50 } })
  expect(drawing.shapes[0]).toEqual({
    kind: 'line',
    colour: '#FF00AA',
    points: [
      [0, 0],
      [1, 0],
    ],
  })
  expect(parseSwingDrawing({ shapes: [{ ...line, colour: 'red' }] })?.shapes[0]?.colour).toBe(
    '#FFD228',
  )
})

test('the overlay lies on the picture, not on the black bars', () => {
  expect(pictureIn([400, 200], [100, 200])).toEqual({ left: 150, top: 0, width: 100, height: 200 })
  expect(pictureIn([400, 200], [0, 1080])).toBeNull()
  expect(frameEdge([50, 100], [60, 80], [100, 200])).toEqual([100, 0])
  expect(frameEdge([50, 100], [50, 100], [100, 200])).toEqual([50, 100])
  // A point beyond the frame is still reached.
  expect(frameEdge([50, 100], [150, 100], [100, 200])).toEqual([150, 100])
})

test('the path of the club head breaks where the club was not seen', () => {
  const lines: number[][] = []
  let from: number[] = []
  const context = {
    moveTo: (...to: number[]) => (from = to),
    lineTo: (...to: number[]) => lines.push([...from, ...to]),
    beginPath() {},
    stroke() {},
    fill() {},
    arc() {},
  } as unknown as CanvasRenderingContext2D
  const club = (x: number) => [0, 0, 1, 0, 0, 1, x, 10, 1]
  const track = parseSwingTrack({
    fps: 30,
    frameSize: [100, 100],
    frames: [club(10), club(20), [], club(30), club(40)].map((one, i) => ({ i, club: one })),
  })!
  drawSwingTracking(context, track, 4, { left: 5, top: 0, width: 200, height: 200 })
  expect(lines).toEqual([
    [25, 20, 45, 20],
    [65, 20, 85, 20],
    // The shaft.
    [5, 0, 85, 20],
  ])
})

test('an angle is written between its arms', () => {
  expect(
    angleLabel(
      [
        [1, 0],
        [0, 0],
        [0, 1],
      ],
      0,
    ),
  ).toMatchObject({ text: '90°' })
  expect(
    angleLabel(
      [
        [-1, 0],
        [0, 0],
        [1, 0],
      ],
      0,
    ),
  ).toEqual({ text: '180°', direction: [0, 1] })
  expect(
    angleLabel(
      [
        [0, 0],
        [0, 0],
        [1, 0],
      ],
      0,
    ),
  ).toBeNull()
})

test.each([
  [0, '0:00.00'],
  [Number.NaN, '0:00.00'],
  [75.5, '1:15.50'],
  [59.999, '1:00.00'],
])('%s seconds read %s', (seconds, text) => expect(formatClipTime(seconds)).toBe(text))
