import { useCallback, useEffect, useRef, useState } from 'react'
import { Button } from '../../kit/button'
import { Dialog } from '../../kit/dialog'
import { formatClipTime } from './clip-time'
import { drawSwingPlanes, drawSwingShapes, drawSwingTracking, pictureIn } from './draw-swing'
import { PlaySign } from './play-clip-buttons'
import type { ClipMedia } from './shot-clips'
import styles from './swing-clip-player.module.css'
import { parseSwingDrawing, parseSwingTrack, trackFrameAt } from './swing-files'
import { useClipFile } from './use-clip-file'

export const clipSpeeds = [
  { rate: 1, label: '1×', title: 'Play at full speed' },
  { rate: 0.5, label: '½×', title: 'Play at half speed' },
  { rate: 0.25, label: '¼×', title: 'Play at a quarter speed' },
] as const

const usualFps = 30

type SwingClipPlayerProps = ClipMedia & { title: string; onClose: () => void }

/** Its caller mounts a new one for each clip. */
export function SwingClipPlayer({
  videoUrl,
  loadTrack,
  loadDrawing,
  title,
  onClose,
}: SwingClipPlayerProps) {
  const trackFile = useClipFile(loadTrack, parseSwingTrack)
  const drawingFile = useClipFile(loadDrawing, parseSwingDrawing)
  const track = trackFile.state === 'ready' ? trackFile.value : null
  const drawing = drawingFile.state === 'ready' ? drawingFile.value : null

  const video = useRef<HTMLVideoElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  const [hasTracking, showTracking] = useState(true)
  const [shapesChoice, showShapes] = useState<boolean>()
  const [planeChoice, showPlane] = useState<boolean>()
  const [isPlaying, setPlaying] = useState(false)
  const [rate, setRate] = useState(1)
  const [time, setTime] = useState(0)
  const [duration, setDuration] = useState(0)
  const [hasFailed, setFailed] = useState(false)

  const hasShapes = shapesChoice ?? drawing?.shapesShown ?? true
  const hasPlane = drawingFile.state !== 'loading' && (planeChoice ?? drawing?.planeShown ?? true)

  const redraw = useCallback(() => {
    const film = video.current
    const context = canvas.current && clearedContext(canvas.current)
    if (!film || !context) return
    const { clientWidth, clientHeight } = context.canvas
    const frame =
      film.videoWidth > 0
        ? ([film.videoWidth, film.videoHeight] as const)
        : (track?.frameSize ?? ([0, 0] as const))
    const picture = pictureIn([clientWidth, clientHeight], frame)
    if (!picture) return
    if (track && hasPlane) drawSwingPlanes(context, track, picture)
    if (track && hasTracking) {
      drawSwingTracking(context, track, trackFrameAt(track, film.currentTime), picture)
    }
    if (drawing && hasShapes) drawSwingShapes(context, drawing.shapes, picture, frame[1])
  }, [track, drawing, hasTracking, hasPlane, hasShapes])

  const follow = useCallback(() => {
    if (video.current) setTime(video.current.currentTime)
    redraw()
  }, [redraw])

  useEffect(() => {
    redraw()
    const sizes = new ResizeObserver(redraw)
    if (canvas.current) sizes.observe(canvas.current)
    return () => sizes.disconnect()
  }, [redraw])

  useEffect(() => {
    if (!isPlaying) return
    let next = requestAnimationFrame(function each() {
      follow()
      next = requestAnimationFrame(each)
    })
    return () => cancelAnimationFrame(next)
  }, [isPlaying, follow])

  useEffect(() => {
    if (!video.current) return
    // Without the usual rate the next play would be at full speed.
    video.current.defaultPlaybackRate = rate
    video.current.playbackRate = rate
  }, [rate])

  const toggle = useCallback(() => {
    const film = video.current
    if (!film) return
    if (film.paused) film.play().catch(() => {})
    else film.pause()
  }, [])

  const moveTo = useCallback(
    (seconds: number) => {
      if (!video.current) return
      video.current.currentTime = seconds
      follow()
    },
    [follow],
  )

  const fps = track?.fps ?? usualFps
  useEffect(() => {
    function press(event: KeyboardEvent) {
      const { key, target } = event
      const film = video.current
      // A button that has the focus is pressed by the space bar.
      const isPress = key === ' ' && target instanceof Element && target.closest('button')
      if (!film || isPress) return
      if (key === ' ') toggle()
      else if (key === 'ArrowLeft' || key === 'ArrowRight') {
        film.pause()
        const next = film.currentTime + (key === 'ArrowRight' ? 1 : -1) / fps
        moveTo(Math.min(Math.max(0, next), film.duration || 0))
      } else return
      event.preventDefault()
    }
    document.addEventListener('keydown', press)
    return () => document.removeEventListener('keydown', press)
  }, [fps, moveTo, toggle])

  return (
    <Dialog
      open
      title={<span title={title}>{title}</span>}
      size="lg"
      focusBody
      closeTitle="Close the clip"
      className={styles.window}
      onClose={onClose}
    >
      <div className={styles.panel}>
        <video
          ref={video}
          src={videoUrl}
          autoPlay
          muted
          loop
          playsInline
          preload="auto"
          title="Tap to play or pause"
          onClick={toggle}
          onPlay={() => setPlaying(true)}
          onPause={() => setPlaying(false)}
          onError={() => setFailed(true)}
          onTimeUpdate={follow}
          onSeeked={follow}
          onLoadedData={follow}
          onLoadedMetadata={follow}
          onDurationChange={event => {
            const { duration: length } = event.currentTarget
            setDuration(Number.isFinite(length) ? length : 0)
          }}
        />
        <canvas ref={canvas} />
        {hasFailed && <p className={styles.failure}>This clip can't be played.</p>}
      </div>
      <div className={styles.controls}>
        <Button
          size="sm"
          aria-label={isPlaying ? 'Pause' : 'Play'}
          title={isPlaying ? 'Pause the clip' : 'Play the clip'}
          onClick={toggle}
        >
          {isPlaying ? <PauseSign /> : <PlaySign />}
        </Button>
        <input
          type="range"
          aria-label="Position in the clip"
          title="Drag to move through the swing"
          min={0}
          max={duration}
          step="any"
          value={Math.min(time, duration)}
          onChange={event => moveTo(event.target.valueAsNumber)}
        />
        <span className={styles.time}>
          {formatClipTime(time)} / {formatClipTime(duration)}
        </span>
        <fieldset className={styles.group} aria-label="Speed">
          {clipSpeeds.map(speed => (
            <Button
              key={speed.rate}
              size="sm"
              title={speed.title}
              aria-pressed={speed.rate === rate}
              onClick={() => setRate(speed.rate)}
            >
              {speed.label}
            </Button>
          ))}
        </fieldset>
        <div className={styles.group}>
          <Button
            size="sm"
            disabled={!track}
            aria-pressed={!!track && hasTracking}
            title={trackingTitle(trackFile.state, hasTracking)}
            onClick={() => showTracking(!hasTracking)}
          >
            {{ loading: 'Tracking…', ready: 'Tracking', none: 'No tracking' }[trackFile.state]}
          </Button>
          {track?.plane && (
            <Button
              size="sm"
              disabled={drawingFile.state === 'loading'}
              aria-pressed={hasPlane}
              title={`${hasPlane ? 'Hide' : 'Show'} the swing plane lines`}
              onClick={() => showPlane(!hasPlane)}
            >
              Plane
            </Button>
          )}
          {drawing && drawing.shapes.length > 0 && (
            <Button
              size="sm"
              aria-pressed={hasShapes}
              title={`${hasShapes ? 'Hide' : 'Show'} the shapes drawn on the swing`}
              onClick={() => showShapes(!hasShapes)}
            >
              Shapes
            </Button>
          )}
        </div>
      </div>
    </Dialog>
  )
}

function trackingTitle(state: 'loading' | 'ready' | 'none', isShown: boolean) {
  if (state === 'loading') return "Loading the swing's tracking"
  if (state === 'none') return 'This clip has no tracking'
  return `${isShown ? 'Hide' : 'Show'} the body and club tracking`
}

/** Ready to be drawn on in the pixels of the page, sharp on any screen. */
function clearedContext(canvas: HTMLCanvasElement): CanvasRenderingContext2D | null {
  const context = canvas.getContext('2d')
  if (!context) return null
  const density = window.devicePixelRatio || 1
  const width = Math.round(canvas.clientWidth * density)
  const height = Math.round(canvas.clientHeight * density)
  // Setting a size, even the same one, throws the canvas away.
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  context.setTransform(density, 0, 0, density, 0, 0)
  context.clearRect(0, 0, canvas.clientWidth, canvas.clientHeight)
  return context
}

const PauseSign = () => (
  <svg viewBox="0 0 10 10" width="10" height="10" fill="currentColor" aria-hidden="true">
    <path d="M1 1h3v8H1zM6 1h3v8H6z" />
  </svg>
)
